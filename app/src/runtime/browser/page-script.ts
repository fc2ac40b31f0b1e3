import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { REPORT_NAME } from './open-page'
import type { PageSettings } from './page/page-settings'

export interface PageScriptParts {
  /** Holds the built script of the runtime. */
  readonly applicationFolder: string
  readonly bridgeScript: string
  readonly scheme: string
  readonly secret: string
  readonly environment: NodeJS.ProcessEnv
}

/** The script of every page: the runtime's own part, then the bridge script inside its closure. */
export function buildPageScript(parts: PageScriptParts): string {
  const settings: PageSettings = {
    reportName: REPORT_NAME,
    scheme: parts.scheme,
    secret: parts.secret,
    environment: pageEnvironment(parts.environment),
  }
  return `(() => {
${readFileSync(join(parts.applicationFolder, 'dist', 'runtime-page.js'), 'utf8')}
const runtimePage = installPage(${JSON.stringify(settings)})
if (runtimePage) (() => {
${readFileSync(parts.bridgeScript, 'utf8')}
})()
})()`
}

/** The rest of the environment is none of the pages' business. */
function pageEnvironment(environment: NodeJS.ProcessEnv): Record<string, string> {
  const isForPages = (name: string) => name === 'NODE_ENV' || name.startsWith('ORVANTA_DESKTOP_')
  const entries = Object.entries(environment).filter(([name]) => isForPages(name))
  return Object.fromEntries(entries) as Record<string, string>
}

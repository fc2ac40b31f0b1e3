/*
 * Builds the source text that is injected into documents, reading both scripts from disk on each
 * call. The built runtime defines `installPage`, which takes the settings as a JSON literal. The
 * bridge script is nested so that it runs only where that call returns a bridge, which is the
 * top-level page and not a frame.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { GESTURE_NAME, REPORT_NAME } from './attach-page'
import type { PageSettings } from './page/page-settings'

export interface PageScriptOptions {
  /** Contains dist/runtime-page.js. */
  readonly applicationFolder: string
  readonly bridgeScript: string
  readonly scheme: string
  readonly secret: string
  readonly environment: NodeJS.ProcessEnv
}

/** The script injected into every document: the runtime's setup, then the bridge script. */
export function buildPageScript(options: PageScriptOptions): string {
  const settings: PageSettings = {
    reportName: REPORT_NAME,
    gestureName: GESTURE_NAME,
    scheme: options.scheme,
    secret: options.secret,
    environment: pageEnvironment(options.environment),
  }
  // The outer function keeps `installPage` and the secret out of the global scope, while the
  // bridge script still reaches `runtimePage` as a closure.
  return `(() => {
${readFileSync(join(options.applicationFolder, 'dist', 'runtime-page.js'), 'utf8')}
const runtimePage = installPage(${JSON.stringify(settings)})
if (runtimePage) (() => {
${readFileSync(options.bridgeScript, 'utf8')}
})()
})()`
}

/** The only environment variables that pages may see. */
function pageEnvironment(environment: NodeJS.ProcessEnv): Record<string, string> {
  // `ORVANTA_DESKTOP_DEVTOOLS` passes; `PATH` does not.
  const isForPages = (name: string) => name === 'NODE_ENV' || name.startsWith('ORVANTA_DESKTOP_')
  const entries = Object.entries(environment).filter(([name]) => isForPages(name))
  return Object.fromEntries(entries) as Record<string, string>
}

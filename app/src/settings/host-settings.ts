import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import * as v from 'valibot'
import { optionalField, stringField } from '../schemas/tolerant-fields'

const BuildEnvironmentSchema = v.object({
  apiBaseUrl: stringField,
  webBaseUrl: stringField,
  layerFontPrefix: stringField,
  autoUpdateEnabled: v.fallback(v.boolean(), false),
  updateArtifactHosts: optionalField(v.array(stringField)),
})

export type BuildEnvironment = v.InferOutput<typeof BuildEnvironmentSchema>

export type Environment = Readonly<Record<string, string | undefined>>

/** The sources of the host's settings. URLs are resolved on every use, not cached. */
export interface HostSettings {
  readonly environment: Environment
  /** Contains the built pages, the assets and the build settings. */
  readonly applicationFolder: string
  readonly isPackaged: boolean
}

export function isDevelopmentMode({ isPackaged, environment }: HostSettings): boolean {
  return !isPackaged || environment.NODE_ENV === 'development'
}

export function hasDeveloperTools({ environment }: HostSettings): boolean {
  return environment.ORVANTA_DESKTOP_DEVTOOLS === '1'
}

/** The build settings. A missing or malformed file counts as empty. */
export function packagedBuildEnvironment({ applicationFolder }: HostSettings): BuildEnvironment {
  try {
    const text = readFileSync(join(applicationFolder, 'src', 'build-env.local.json'), 'utf8')
    return v.parse(BuildEnvironmentSchema, JSON.parse(text))
  } catch {
    return v.parse(BuildEnvironmentSchema, {})
  }
}

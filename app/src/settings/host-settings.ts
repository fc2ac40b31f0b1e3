import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isJsonObject, type JsonObject } from '../files/json-file-store'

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

/** The settings of the build; it may have none. */
export function packagedBuildEnvironment({ applicationFolder }: HostSettings): JsonObject {
  try {
    const text = readFileSync(join(applicationFolder, 'src', 'build-env.local.json'), 'utf8')
    const value: unknown = JSON.parse(text)
    return isJsonObject(value) ? value : {}
  } catch {
    return {}
  }
}

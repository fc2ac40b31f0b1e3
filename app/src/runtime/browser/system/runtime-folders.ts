import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { RuntimeFolders } from '../../desktop-runtime'

const APPLICATION = 'OrvantaAI'

export function runtimeFolders(environment: NodeJS.ProcessEnv, headless: boolean): RuntimeFolders {
  const userData =
    environment.ORVANTA_RUNTIME_USER_DATA || join(applicationData(environment), APPLICATION)
  // Headless runs are tests and must not write to the user's own folders.
  const downloads = headless
    ? environment.ORVANTA_RUNTIME_DOWNLOADS || join(userData, 'downloads')
    : userFolder('DOWNLOAD', 'Downloads', environment)
  const pictures =
    environment.ORVANTA_RUNTIME_PICTURES || userFolder('PICTURES', 'Pictures', environment)
  return { userData, pictures, downloads }
}

function applicationData(environment: NodeJS.ProcessEnv): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (process.platform === 'win32') {
    return environment.APPDATA || join(homedir(), 'AppData', 'Roaming')
  }
  return configurationFolder(environment)
}

/** Linux desktops localize these folder names and list them in user-dirs.dirs. */
function userFolder(key: string, usual: string, environment: NodeJS.ProcessEnv): string {
  const fallback = join(homedir(), usual)
  if (process.platform !== 'linux') return fallback
  try {
    const text = readFileSync(join(configurationFolder(environment), 'user-dirs.dirs'), 'utf8')
    const path = new RegExp(`^XDG_${key}_DIR="(.+)"`, 'm').exec(text)?.[1]
    return path?.replace('$HOME', homedir()) ?? fallback
  } catch {
    return fallback
  }
}

function configurationFolder(environment: NodeJS.ProcessEnv): string {
  return environment.XDG_CONFIG_HOME || join(homedir(), '.config')
}

/*
 * Decides where the application keeps its data and where the user's pictures and downloads go. The
 * data folder is computed at once, while the other two are looked up on each call, because that
 * means reading the registry or a file. Environment overrides come first, then the system's own
 * list of folders, then a default name inside the home folder.
 */
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { RuntimeFolders } from '../../desktop-runtime'
import { readShellFolder } from './shell-folders'

const APPLICATION = 'OrvantaAI'

interface UserFolder {
  /** The folder's default name inside the home folder. */
  readonly name: string
  /**
   * The variable's name in user-dirs.dirs, used on Linux only.
   */
  readonly xdgKey: string
  /**
   * The value's name under the registry key that readShellFolder exports. Case does not matter in
   * that lookup.
   */
  readonly registryValue: string
}

const PICTURES: UserFolder = {
  name: 'Pictures',
  xdgKey: 'XDG_PICTURES_DIR',
  registryValue: 'My Pictures',
}
const DOWNLOADS: UserFolder = {
  name: 'Downloads',
  xdgKey: 'XDG_DOWNLOAD_DIR',
  registryValue: '{374DE290-123F-4565-9164-39C4925E467B}',
}

export function runtimeFolders(environment: NodeJS.ProcessEnv, headless: boolean): RuntimeFolders {
  const userData =
    environment.ORVANTA_RUNTIME_USER_DATA || join(applicationData(environment), APPLICATION)
  return {
    userData,
    // This override applies with or without a head, whereas the one for downloads is read only in
    // headless runs.
    pictures: async () => environment.ORVANTA_RUNTIME_PICTURES || userFolder(PICTURES, environment),
    // Headless runs are tests and must not write to the user's own folders.
    downloads: async () =>
      headless
        ? environment.ORVANTA_RUNTIME_DOWNLOADS || join(userData, 'downloads')
        : userFolder(DOWNLOADS, environment),
  }
}

function applicationData(environment: NodeJS.ProcessEnv): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (process.platform === 'win32') {
    // An empty variable counts as unset here, which is why this is "||" and not "??".
    return environment.APPDATA || join(homedir(), 'AppData', 'Roaming')
  }
  return configurationFolder(environment)
}

async function userFolder(folder: UserFolder, environment: NodeJS.ProcessEnv): Promise<string> {
  const fallback = join(homedir(), folder.name)
  try {
    // The awaits must stay inside the try block. Returning the bare promise would let a failed
    // lookup reject past the catch and skip the fallback.
    if (process.platform === 'win32')
      return (await readShellFolder(folder.registryValue)) ?? fallback
    if (process.platform === 'linux')
      return (await readXdgFolder(folder.xdgKey, environment)) ?? fallback
  } catch {
    // The system has no readable list of folders.
  }
  return fallback
}

/** Linux desktops localize these folder names and list them in user-dirs.dirs. */
async function readXdgFolder(
  key: string,
  environment: NodeJS.ProcessEnv,
): Promise<string | undefined> {
  const text = await readFile(join(configurationFolder(environment), 'user-dirs.dirs'), 'utf8')
  // With the home folder /home/a, a line XDG_PICTURES_DIR="$HOME/Bilder" gives /home/a/Bilder. The
  // key must start its line, so a line commented out with "#" does not match.
  return new RegExp(`^${key}="(.+)"`, 'm').exec(text)?.[1]?.replace('$HOME', homedir())
}

function configurationFolder(environment: NodeJS.ProcessEnv): string {
  return environment.XDG_CONFIG_HOME || join(homedir(), '.config')
}

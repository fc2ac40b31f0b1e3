import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { APPLICATION_ID } from './application-id'
import { runProgram } from './run-program'

const DESKTOP_FILE = `${APPLICATION_ID}.desktop`

export interface ProtocolClient {
  readonly scheme: string
  /** The link is appended as the last argument. */
  readonly command: readonly string[]
  readonly icon: string
}

/** Makes the system open the scheme's links with the command. Resolves false if it could not. */
export async function registerExternalProtocolClient(
  client: ProtocolClient,
  environment: NodeJS.ProcessEnv,
): Promise<boolean> {
  if (process.platform === 'linux') return registerDesktopFile(client, environment)
  if (process.platform === 'win32') {
    // A link's process runs without administrator rights, so it can't write to the pipe of a host
    // that has them.
    return !(await isAdministrator()) && registerRegistryKeys(client.scheme, client.command)
  }
  // On macOS only an application bundle can handle a scheme.
  return false
}

async function registerDesktopFile(
  { scheme, command, icon }: ProtocolClient,
  environment: NodeJS.ProcessEnv,
): Promise<boolean> {
  const data = environment.XDG_DATA_HOME || join(homedir(), '.local', 'share')
  const file = join(data, 'applications', DESKTOP_FILE)
  const type = `x-scheme-handler/${scheme}`
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    'Name=OrvantaAI',
    `Icon=${icon}`,
    `StartupWMClass=${APPLICATION_ID}`,
    `Exec=${command.map(quoteForDesktopFile).join(' ')} %u`,
    'NoDisplay=true',
    `MimeType=${type};`,
    '',
  ].join('\n')
  if ((await readFile(file, 'utf8').catch(() => '')) !== entry) {
    await mkdir(join(data, 'applications'), { recursive: true })
    await writeFile(file, entry)
  }
  // Not `xdg-mime query`: it also finds an unconfigured file, which GNOME and Xfce would not open.
  const configuration = environment.XDG_CONFIG_HOME || join(homedir(), '.config')
  const defaults = await readFile(join(configuration, 'mimeapps.list'), 'utf8').catch(() => '')
  if (defaults.includes(`${type}=${DESKTOP_FILE}`)) return true
  const result = await runProgram('xdg-mime', ['default', DESKTOP_FILE, type], { environment })
  return result?.code === 0
}

/** The characters for which a desktop entry's argument must be quoted, and its "%". */
const RESERVED_CHARACTERS = /[ \t\n"'\\<>~|&;$*?#()`%]/

/**
 * Desktop entries are unescaped twice: first as a string value, then as a quoted argument. Other
 * arguments stay unquoted, because some launchers do not understand quotes.
 */
function quoteForDesktopFile(argument: string): string {
  if (argument && !RESERVED_CHARACTERS.test(argument)) return argument
  const quoted = argument.replace(/["`$\\]/g, '\\$&').replace(/%/g, '%%')
  return `"${quoted.replaceAll('\\', '\\\\')}"`
}

async function registerRegistryKeys(scheme: string, command: readonly string[]): Promise<boolean> {
  const key = `HKCU\\Software\\Classes\\${scheme}`
  const line = [...command, '%1'].map((argument) => `"${argument}"`).join(' ')
  const entries = [
    [key, '/ve', '/d', 'URL:OrvantaAI'],
    [key, '/v', 'URL Protocol', '/d', ''],
    [`${key}\\shell\\open\\command`, '/ve', '/d', line],
  ]
  for (const entry of entries) {
    const result = await runProgram('reg', ['add', ...entry, '/f'])
    if (result?.code !== 0) return false
  }
  return true
}

/** Whether the process has the high or system integrity level, which `whoami` lists by its SID. */
async function isAdministrator(): Promise<boolean> {
  const program = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'whoami.exe')
  const result = await runProgram(program, ['/groups'])
  return /S-1-16-(12288|16384)\b/.test(result?.output ?? '')
}

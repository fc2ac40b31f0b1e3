import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, win32 } from 'node:path'
import { runProgram } from './run-program'

const KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders'

/** Where Windows keeps one of the user's folders, which OneDrive or the user may have moved. */
export async function readShellFolder(valueName: string): Promise<string | undefined> {
  const folder = await mkdtemp(join(tmpdir(), 'orvanta-folders-'))
  try {
    // `reg query` prints in the console's code page, which garbles a name such as 图片.
    const file = join(folder, 'folders.reg')
    await runProgram('reg', ['export', KEY, file, '/y'])
    return parseShellFolder(await readFile(file, 'utf16le'), valueName, process.env)
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 3 })
  }
}

/** The absolute path in a value of an exported registry key, with its variables expanded. */
export function parseShellFolder(
  exported: string,
  valueName: string,
  environment: NodeJS.ProcessEnv,
): string | undefined {
  const prefix = `"${valueName}"=`.toLowerCase()
  const lines = exported.replace(/\\\r\n */g, '').split('\r\n')
  const value = lines.find((line) => line.toLowerCase().startsWith(prefix))?.slice(prefix.length)
  const path = decodeString(value ?? '').replace(
    /%([^%\\]+)%/g,
    (text, name) => environment[name] ?? text,
  )
  return win32.isAbsolute(path) ? path : undefined
}

/** An expandable string is exported as UTF-16 bytes, a plain one in quotes. */
function decodeString(value: string): string {
  const bytes = /^hex\(2\):(.*)/.exec(value)?.[1]
  if (bytes === undefined) return value.slice(1, -1).replace(/\\(.)/g, '$1')
  return Buffer.from(bytes.replaceAll(',', ''), 'hex').toString('utf16le').replace(/\0+$/, '')
}

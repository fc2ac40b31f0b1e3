import { createHash } from 'node:crypto'
import { mkdirSync, rmSync, statSync } from 'node:fs'
import { createConnection, createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'

const ATTEMPTS = 5
const ANSWER_TIMEOUT_MS = 5000

/**
 * The first instance on a user data folder gets its lock, kept until the server closes. A later one
 * hands its arguments to the first and gets nothing.
 */
export async function requestSingleInstance(
  userData: string,
  launchArguments: readonly string[],
  onSecondInstance: (launchArguments: string[]) => void,
): Promise<Server | undefined> {
  const address = lockAddress(userData)
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const server = await listen(address, onSecondInstance)
    if (server) return server
    const found = madeAt(address)
    if (await handOver(address, launchArguments)) return undefined
    // The first instance was killed; another start may have taken its place by now.
    if (found !== undefined && found === madeAt(address)) rmSync(address, { force: true })
  }
  throw new Error(`${address} could not be taken.`)
}

function lockAddress(userData: string): string {
  if (process.platform === 'win32') {
    return `\\\\.\\pipe\\orvanta-ai-${createHash('sha256').update(userData).digest('hex')}`
  }
  mkdirSync(userData, { recursive: true, mode: 0o700 })
  return join(userData, 'instance.sock')
}

/** Windows clears up by itself. */
function madeAt(address: string): bigint | undefined {
  if (process.platform === 'win32') return undefined
  return statSync(address, { bigint: true, throwIfNoEntry: false })?.ctimeNs
}

function listen(
  address: string,
  onSecondInstance: (launchArguments: string[]) => void,
): Promise<Server | undefined> {
  const server = createServer({ allowHalfOpen: true }, async (socket) => {
    try {
      onSecondInstance(JSON.parse(await readToEnd(socket)))
      socket.end()
    } catch (error) {
      console.error('The arguments of another instance could not be read:', error)
      socket.destroy()
    }
  })
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(undefined) : reject(error),
    )
    server.listen(address, () => resolve(server))
  })
}

/** False when nobody listens there any more. */
function handOver(address: string, launchArguments: readonly string[]): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const socket = createConnection(address, () => socket.end(JSON.stringify(launchArguments)))
    socket.setTimeout(ANSWER_TIMEOUT_MS, () => socket.destroy())
    socket.once('error', (error: NodeJS.ErrnoException) =>
      ['ECONNREFUSED', 'ENOENT'].includes(error.code ?? '') ? resolve(false) : reject(error),
    )
    readToEnd(socket).then(() => resolve(true))
    socket.once('close', () => reject(new Error("OrvantaAI runs already but doesn't answer.")))
  })
}

/** Leaves the socket open for an answer, as the stream's own readers don't. */
function readToEnd(socket: Socket): Promise<string> {
  return new Promise((resolve) => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('data', (chunk) => {
      text += chunk
    })
    socket.on('end', () => resolve(text))
  })
}

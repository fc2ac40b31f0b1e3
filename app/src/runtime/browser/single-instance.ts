import { createHash } from 'node:crypto'
import { mkdirSync, rmSync, statSync } from 'node:fs'
import { createConnection, createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'

const ATTEMPTS = 5
const ANSWER_TIMEOUT_MS = 5000

/** What became of the arguments; "refused": the first instance is about to end, or has just ended. */
type HandOver = 'taken' | 'refused' | 'nobody there'

/**
 * The first instance on a user data folder gets its lock, kept until the server closes. A later one
 * hands its arguments to the first and gets nothing. An instance that is about to end refuses them:
 * the later one then waits for that end and takes its place.
 */
export async function requestSingleInstance(
  userData: string,
  launchArguments: readonly string[],
  onSecondInstance: (launchArguments: string[]) => 'taken' | 'refused',
): Promise<Server | undefined> {
  const address = lockAddress(userData)
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const server = await listen(address, onSecondInstance)
    if (server) return server
    const found = madeAt(address)
    const result = await handOver(address, launchArguments)
    if (result === 'taken') return undefined
    // The first instance was killed; another start may have taken its place by now.
    const isLeftOver = result === 'nobody there' && found !== undefined
    if (isLeftOver && found === madeAt(address)) rmSync(address, { force: true })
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
  onSecondInstance: (launchArguments: string[]) => 'taken' | 'refused',
): Promise<Server | undefined> {
  const server = createServer({ allowHalfOpen: true }, async (socket) => {
    // The other instance may be gone before it hears the answer.
    socket.on('error', () => {})
    try {
      const result = onSecondInstance(JSON.parse(await readToEnd(socket)))
      // Else the socket stays open for as long as this process lives: its end is the answer.
      if (result === 'taken') socket.end(result)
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

function handOver(address: string, launchArguments: readonly string[]): Promise<HandOver> {
  return new Promise((resolve, reject) => {
    const socket = createConnection(address, () => socket.end(JSON.stringify(launchArguments)))
    socket.setTimeout(ANSWER_TIMEOUT_MS, () => socket.destroy())
    socket.once('error', (error: NodeJS.ErrnoException) => {
      if (['ECONNREFUSED', 'ENOENT'].includes(error.code ?? '')) resolve('nobody there')
      else if (['ECONNRESET', 'EPIPE'].includes(error.code ?? '')) resolve('refused')
      else reject(error)
    })
    readToEnd(socket).then((answer) => resolve(answer === 'taken' ? 'taken' : 'refused'))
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

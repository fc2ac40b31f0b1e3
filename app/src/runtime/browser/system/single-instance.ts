import { createHash } from 'node:crypto'
import { mkdirSync, rmSync, statSync } from 'node:fs'
import { createConnection, createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'
import * as v from 'valibot'

const ArgumentsSchema = v.array(v.string())
const ATTEMPTS = 5
const RESPONSE_TIMEOUT_MS = 5000

/** "rejected" means that the first instance is exiting. */
type ForwardResult = 'accepted' | 'rejected' | 'no-listener'

/**
 * Locks the user data folder until the returned server closes. If another instance holds the lock,
 * forwards the arguments to it and returns undefined; if that instance is exiting, waits and takes
 * over.
 */
export async function requestSingleInstance(
  userData: string,
  launchArguments: readonly string[],
  onSecondInstance: (launchArguments: string[]) => 'accepted' | 'rejected',
): Promise<Server | undefined> {
  const path = lockPath(userData)
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const server = await listen(path, onSecondInstance)
    if (server) return server
    const found = socketCreatedAt(path)
    const result = await forwardArguments(path, launchArguments)
    if (result === 'accepted') return undefined
    // Remove a killed instance's socket, unless another launch has already replaced it.
    const isStale = result === 'no-listener' && found !== undefined
    if (isStale && found === socketCreatedAt(path)) rmSync(path, { force: true })
  }
  throw new Error(`${path} could not be locked.`)
}

function lockPath(userData: string): string {
  if (process.platform === 'win32') {
    return `\\\\.\\pipe\\orvanta-ai-${createHash('sha256').update(userData).digest('hex')}`
  }
  mkdirSync(userData, { recursive: true, mode: 0o700 })
  return join(userData, 'instance.sock')
}

/** Undefined on Windows, where named pipes leave nothing behind. */
function socketCreatedAt(path: string): bigint | undefined {
  if (process.platform === 'win32') return undefined
  return statSync(path, { bigint: true, throwIfNoEntry: false })?.ctimeNs
}

function listen(
  path: string,
  onSecondInstance: (launchArguments: string[]) => 'accepted' | 'rejected',
): Promise<Server | undefined> {
  const server = createServer({ allowHalfOpen: true }, async (socket) => {
    // The other instance may exit before it reads the response.
    socket.on('error', () => {})
    try {
      const result = onSecondInstance(v.parse(ArgumentsSchema, JSON.parse(await readToEnd(socket))))
      // Otherwise keep the socket open: the other instance waits for it to close when we exit.
      if (result === 'accepted') socket.end(result)
    } catch (error) {
      console.error('The arguments of another instance could not be read:', error)
      socket.destroy()
    }
  })
  return new Promise((resolve, reject) => {
    server.on('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(undefined) : reject(error),
    )
    server.listen(path, () => resolve(server))
  })
}

function forwardArguments(
  path: string,
  launchArguments: readonly string[],
): Promise<ForwardResult> {
  return new Promise((resolve, reject) => {
    const socket = createConnection(path, () => socket.end(JSON.stringify(launchArguments)))
    socket.setTimeout(RESPONSE_TIMEOUT_MS, () => socket.destroy())
    socket.on('error', (error: NodeJS.ErrnoException) => {
      if (['ECONNREFUSED', 'ENOENT'].includes(error.code ?? '')) resolve('no-listener')
      else if (['ECONNRESET', 'EPIPE'].includes(error.code ?? '')) resolve('rejected')
      else reject(error)
    })
    void readToEnd(socket).then((response) =>
      resolve(response === 'accepted' ? 'accepted' : 'rejected'),
    )
    socket.once('close', () =>
      reject(new Error('OrvantaAI is already running but does not respond.')),
    )
  })
}

/** Unlike `stream/consumers`, leaves the socket open for a response. */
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

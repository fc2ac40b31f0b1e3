import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync } from 'node:fs'
import { createConnection, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import * as v from 'valibot'

const ArgumentsSchema = v.array(v.string())
const ATTEMPTS = 5
const RESPONSE_TIMEOUT_MS = 5000
const MAX_MESSAGE_LENGTH = 2 ** 20
const GUARD_RETRY_MS = 10
const GUARD_TIMEOUT_MS = 3000
/** On macOS. Longer socket paths are cut off without an error. */
const MAX_SOCKET_PATH_BYTES = 103
/** A recursive mkdir() reports ENOENT on a read-only file system. */
const NO_PERMISSION = ['EACCES', 'EPERM', 'EROFS', 'ENOENT']
const REMOVE_FOLDER = { recursive: true, force: true }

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
  try {
    return await lockOrForward(lockPath(userData), launchArguments, onSecondInstance)
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException
    if (process.platform === 'win32' || !NO_PERMISSION.includes(code)) throw error
    const message = `OrvantaAI needs write permission for its data folder, ${userData}.`
    throw new Error(message, { cause: error })
  }
}

async function lockOrForward(
  path: string,
  launchArguments: readonly string[],
  onSecondInstance: (launchArguments: string[]) => 'accepted' | 'rejected',
): Promise<Server | undefined> {
  let staleSocket: bigint | undefined
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const server = await exclusively(path, () => {
      // Remove a killed instance's socket, unless another launch has already replaced it.
      if (staleSocket && staleSocket === socketCreatedAt(path)) rmSync(path, { force: true })
      return listen(path, onSecondInstance)
    })
    if (server) return server
    const found = socketCreatedAt(path)
    const result = await forwardArguments(path, launchArguments)
    if (result === 'accepted') return undefined
    staleSocket = result === 'no-listener' ? found : undefined
  }
  throw new Error(`${path} could not be locked.`)
}

/**
 * Runs the action while no other launch runs one. Otherwise two launches could replace the same
 * stale socket, or mistake one that does not listen yet for a stale one.
 */
async function exclusively<Result>(path: string, action: () => Promise<Result>): Promise<Result> {
  // A killed instance leaves no named pipe behind.
  if (process.platform === 'win32') return action()
  const guard = `${path}.guard`
  while (!createFolder(guard)) {
    // The action takes milliseconds, so the launch that created an older folder was killed.
    if (folderAge(guard) > GUARD_TIMEOUT_MS) rmSync(guard, REMOVE_FOLDER)
    else await delay(GUARD_RETRY_MS)
  }
  try {
    return await action()
  } finally {
    rmSync(guard, REMOVE_FOLDER)
  }
}

/** Returns false if the folder exists. */
function createFolder(path: string): boolean {
  try {
    mkdirSync(path)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  }
}

/** In milliseconds. Positive too if the clock has been set back since. */
function folderAge(path: string): number {
  const stats = statSync(path, { throwIfNoEntry: false })
  return stats ? Math.abs(Date.now() - stats.mtimeMs) : 0
}

export function lockPath(userData: string): string {
  if (process.platform === 'win32') {
    return `\\\\.\\pipe\\orvanta-ai-${createHash('sha256').update(userData).digest('hex')}`
  }
  mkdirSync(userData, { recursive: true, mode: 0o700 })
  return join(userData, 'instance.sock')
}

/** Calls `use`, which must be synchronous, with a path to the socket that is not too long. */
function withShortPath<Result>(path: string, use: (path: string) => Result): Result {
  const isShort = Buffer.byteLength(path) <= MAX_SOCKET_PATH_BYTES
  if (isShort || process.platform === 'win32') return use(path)
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-'))
  try {
    const link = join(folder, 'data')
    symlinkSync(resolve(dirname(path)), link)
    return use(join(link, basename(path)))
  } finally {
    rmSync(folder, REMOVE_FOLDER)
  }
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
  const server = createServer(async (socket) => {
    // The other instance may exit before it reads the response.
    socket.on('error', () => {})
    try {
      const message = await readLine(socket)
      if (message === undefined) return
      const result = onSecondInstance(v.parse(ArgumentsSchema, JSON.parse(message)))
      // After a rejection the socket stays open: its closing tells the sender that we exited.
      if (result === 'accepted') socket.end(`${result}\n`)
    } catch (error) {
      console.error('The arguments of another instance could not be read:', error)
      socket.destroy()
    }
  })
  return new Promise((resolve, reject) => {
    server.on('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(undefined) : reject(error),
    )
    withShortPath(path, (shortPath) => server.listen(shortPath, () => resolve(server)))
  })
}

function forwardArguments(
  path: string,
  launchArguments: readonly string[],
): Promise<ForwardResult> {
  return new Promise((resolve, reject) => {
    const socket = withShortPath(path, (shortPath) => createConnection(shortPath))
    socket.on('connect', () => socket.write(`${JSON.stringify(launchArguments)}\n`))
    socket.setTimeout(RESPONSE_TIMEOUT_MS, () =>
      socket.destroy(new Error('OrvantaAI is already running but does not respond.')),
    )
    socket.on('error', (error: NodeJS.ErrnoException) => {
      if (['ECONNREFUSED', 'ENOENT'].includes(error.code ?? '')) resolve('no-listener')
      else if (['ECONNRESET', 'EPIPE'].includes(error.code ?? '')) resolve('rejected')
      else reject(error)
    })
    void readLine(socket).then((response) => {
      socket.destroy()
      resolve(response === 'accepted' ? 'accepted' : 'rejected')
    })
  })
}

/**
 * Reads one message, or undefined if the socket closes first. A newline ends the message, because
 * a named pipe cannot be half-closed to mark its end.
 */
function readLine(socket: Socket): Promise<string | undefined> {
  return new Promise((resolve) => {
    let text = ''
    socket.setEncoding('utf8')
    socket.on('data', (chunk) => {
      text += chunk
      if (text.includes('\n')) resolve(text.slice(0, text.indexOf('\n')))
      if (text.length > MAX_MESSAGE_LENGTH) socket.destroy()
    })
    socket.on('close', () => resolve(undefined))
  })
}

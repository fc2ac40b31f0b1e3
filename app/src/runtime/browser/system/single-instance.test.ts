/*
 * Checks that one launch at a time holds the lock of a data folder and that the others hand it
 * their arguments. Where a second process is needed, a small Node script plays an instance that
 * was killed, is still starting or is exiting. The remaining tests cover long paths, missing
 * permissions and malformed messages.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync } from 'node:fs'
import { createConnection } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../../../testing/temporary-folder'
import { lockPath, requestSingleInstance } from './single-instance'

/**
 * SIGKILL leaves the process no chance to clean up, so outside Windows its socket file stays
 * behind. spawnSync returns only once the process is dead.
 */
function crashWhileListening(folder: string): void {
  const script = `require('node:net').createServer()
    .listen(${JSON.stringify(lockPath(folder))}, () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', script])
}

test('takes over the lock of a killed instance but not of a running one', async () => {
  const folder = temporaryFolder()
  crashWhileListening(folder)
  const forwarded: string[][] = []
  const start = () =>
    requestSingleInstance(folder, ['orvanta://a'], (args) => {
      forwarded.push(args)
      return 'accepted'
    })
  const locks = (await Promise.all([start(), start(), start()])).filter(Boolean)
  expect(locks).toHaveLength(1)
  // Of the three launches one gets the lock, and the other two forward their arguments once each.
  expect(forwarded).toEqual([['orvanta://a'], ['orvanta://a']])
  locks[0]!.close()
})

test('a data folder with a long path can be locked again', async () => {
  // The folder's name and "/instance.sock" alone take 114 bytes, over the limit of 103, so outside
  // Windows both listening and connecting go through the temporary link of withShortPath.
  const folder = join(temporaryFolder(), 'x'.repeat(100))
  const request = () => requestSingleInstance(folder, [], () => 'accepted')
  for (let launch = 1; launch <= 2; launch++) {
    const lock = await request()
    expect(await request()).toBeUndefined()
    lock!.close()
  }
})

test('a launch does not take over from one that is about to listen', async () => {
  const folder = temporaryFolder()
  // Another process pauses between creating its socket and listening on it.
  const otherLaunch = `
    const { Pipe } = process.binding('pipe_wrap')
    const { listen } = Pipe.prototype
    Pipe.prototype.listen = function (backlog) {
      console.log('bound')
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500)
      return listen.call(this, backlog)
    }
    const { runnerImport } = await import('vite')
    const { module } = await runnerImport(${JSON.stringify(join(import.meta.dirname, 'single-instance.ts'))})
    await module.requestSingleInstance(${JSON.stringify(folder)}, [], () => 'accepted')`
  const other = spawn(process.execPath, ['--input-type=module', '-e', otherLaunch])
  onTestFinished(() => void other.kill())
  await once(other.stdout, 'data')
  // Outside Windows, the other launch holds the guard folder during its pause of 500 ms, so this
  // one waits and then forwards its arguments. Without the guard it would be refused by the bound
  // socket, take it for a stale one and replace it.
  expect(await requestSingleInstance(folder, [], () => 'accepted')).toBeUndefined()
})

test.skipIf(process.platform === 'win32')(
  'names a data folder that lacks write permission',
  async () => {
    const folder = temporaryFolder()
    crashWhileListening(folder)
    chmodSync(lockPath(folder), 0o777)
    // Without write permission the guard folder cannot be created beside the socket, and that
    // error becomes the message expected below.
    chmodSync(folder, 0o555)
    // Permissions don't apply to root.
    const userId = process.geteuid!()
    if (userId === 0) process.seteuid!(65534)
    const started = requestSingleInstance(folder, [], () => 'accepted')
    onTestFinished(() => {
      // The user must be restored first, since only the folder's owner or root may change its
      // mode.
      process.seteuid!(userId)
      chmodSync(folder, 0o700)
    })
    await expect(started).rejects.toThrow(`write permission for its data folder, ${folder}`)
  },
)

test('takes over from an instance that is exiting', async () => {
  const folder = temporaryFolder()
  // Exiting without an answer closes the connection, which counts as "rejected", so the launch
  // tries again instead of giving up.
  const exitOnConnect = `require('node:net')
    .createServer((socket) => socket.on('data', () => process.exit()))
    .listen(${JSON.stringify(lockPath(folder))}, () => console.log('ready'))`
  const ending = spawn(process.execPath, ['-e', exitOnConnect])
  await once(ending.stdout, 'data')

  const lock = await requestSingleInstance(folder, [], () => 'accepted')
  expect(lock?.listening).toBe(true)
  lock?.close()
})

// The first message ends in a newline and fails in JSON.parse. The second has none and is cut off
// once it exceeds 2 ** 20 characters.
test.each([
  ['is not JSON', 'GET /\n'],
  ['never ends', 'x'.repeat(2 ** 21)],
])('disconnects a sender whose message %s, and keeps listening', async (_, message) => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  const folder = temporaryFolder()
  const onSecondInstance = vi.fn(() => 'accepted' as const)
  const lock = await requestSingleInstance(folder, [], onSecondInstance)
  onTestFinished(() => void lock?.close())

  // The disconnect may fail the write.
  const sender = createConnection(lockPath(folder)).on('error', () => {})
  sender.write(message)
  // Incoming data has to be consumed, or the socket would not reach its end and emit "close".
  await new Promise((done) => sender.resume().on('close', done))
  // JSON writes the line break as an escape sequence, so it does not end the message early.
  await requestSingleInstance(folder, ['two\nlines'], onSecondInstance)
  expect(onSecondInstance.mock.calls).toEqual([[['two\nlines']]])
})

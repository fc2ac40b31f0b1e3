import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../testing/temporary-folder'
import { lockPath, requestSingleInstance } from './single-instance'

test('takes over the lock of a killed instance but not of a running one', async () => {
  const folder = temporaryFolder()
  const crashWhileListening = `require('node:net').createServer()
    .listen(${JSON.stringify(lockPath(folder))}, () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', crashWhileListening])

  const forwarded: string[][] = []
  const start = () =>
    requestSingleInstance(folder, ['orvanta://a'], (args) => {
      forwarded.push(args)
      return 'accepted'
    })
  const locks = (await Promise.all([start(), start(), start()])).filter(Boolean)
  expect(locks).toHaveLength(1)
  expect(forwarded).toEqual([['orvanta://a'], ['orvanta://a']])
  locks[0]!.close()
})

test('takes over from an instance that is exiting', async () => {
  const folder = temporaryFolder()
  const exitOnConnect = `require('node:net')
    .createServer((socket) => socket.on('data', () => process.exit()))
    .listen(${JSON.stringify(lockPath(folder))}, () => console.log('ready'))`
  const ending = spawn(process.execPath, ['-e', exitOnConnect])
  await once(ending.stdout, 'data')

  const lock = await requestSingleInstance(folder, [], () => 'accepted')
  expect(lock?.listening).toBe(true)
  lock?.close()
})

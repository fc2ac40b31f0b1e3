/*
 * A separate Node process plays the first instance on the same `instance.sock` and ends at a
 * chosen moment; the tests check who gets its lock.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { requestSingleInstance } from './single-instance'

test('the lock passes on from an instance that was killed, but not from one that runs', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-lock-'))
  // A killed process can't remove its socket file, so the starts meet a taken address that nobody
  // answers.
  const dieListening = `require('node:net').createServer()
    .listen(${JSON.stringify(join(folder, 'instance.sock'))}, () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', dieListening])

  const handedOver: string[][] = []
  const start = () =>
    requestSingleInstance(folder, ['orvanta://a'], (args) => {
      handedOver.push(args)
      return 'taken'
    })
  const locks = (await Promise.all([start(), start(), start()])).filter(Boolean)
  // The other two starts hand over equal arguments, so their order doesn't matter.
  expect(locks).toHaveLength(1)
  expect(handedOver).toEqual([['orvanta://a'], ['orvanta://a']])
  locks[0]!.close()
  rmSync(folder, { recursive: true })
})

test('a start that meets an instance at its end takes its place', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-lock-'))
  // It exits without an answer, which the start counts as refused before it tries to listen again.
  const endWhenAsked = `require('node:net')
    .createServer((socket) => socket.resume().on('end', () => process.exit()))
    .listen(${JSON.stringify(join(folder, 'instance.sock'))}, () => console.log('ready'))`
  const ending = spawn(process.execPath, ['-e', endWhenAsked])
  // Before this, the start could find no socket and get the lock without any handover.
  await once(ending.stdout, 'data')

  const lock = await requestSingleInstance(folder, [], () => 'taken')
  expect(lock?.listening).toBe(true)
  lock?.close()
  rmSync(folder, { recursive: true })
})

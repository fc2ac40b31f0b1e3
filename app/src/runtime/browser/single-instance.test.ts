import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { requestSingleInstance } from './single-instance'

test('the lock passes on from an instance that was killed, but not from one that runs', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-lock-'))
  const dieListening = `require('node:net').createServer()
    .listen(${JSON.stringify(join(folder, 'instance.sock'))}, () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', dieListening])

  const handedOver: string[][] = []
  const start = () =>
    requestSingleInstance(folder, ['orvanta://a'], (args) => handedOver.push(args))
  const locks = (await Promise.all([start(), start(), start()])).filter(Boolean)
  expect(locks).toHaveLength(1)
  expect(handedOver).toEqual([['orvanta://a'], ['orvanta://a']])
  locks[0]!.close()
  rmSync(folder, { recursive: true })
})

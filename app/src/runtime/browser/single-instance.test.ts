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
  const first = await requestSingleInstance(folder, [], (args) => handedOver.push(args))
  expect(first).toBeDefined()
  expect(await requestSingleInstance(folder, ['orvanta://a'], () => {})).toBeUndefined()
  expect(handedOver).toEqual([['orvanta://a']])
  first?.close()
  rmSync(folder, { recursive: true })
})

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chooseFolder, chooseSaveFile } from './file-dialogs'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvanta-dialogs-'))
  mkdirSync(join(folder, 'programs'))
  vi.stubEnv('PATH', join(folder, 'programs'))
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

function installDialog(script: string): void {
  writeFileSync(join(folder, 'programs', 'zenity'), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
}

test.runIf(process.platform === 'linux')('returns the chosen path, or null on cancel', async () => {
  installDialog('echo "/chosen/$3"')
  expect(await chooseFolder('保存 "$(id)"', { downloads: folder, interactive: true })).toBe(
    '/chosen/--title=保存 "$(id)"',
  )
  installDialog('exit 1')
  expect(
    await chooseSaveFile('Save', '/home/a.png', { downloads: folder, interactive: true }),
  ).toBeNull()
})

test('without a dialog, files go to Downloads under a unique name', async () => {
  const settings = { downloads: join(folder, 'downloads'), interactive: true }
  expect(await chooseFolder('Save', settings)).toBe(settings.downloads)
  writeFileSync(join(settings.downloads, 'a.png'), '')
  const save = (path: string) => chooseSaveFile('Save', path, settings)
  expect(await save('/home/a.png')).toBe(join(settings.downloads, 'a-1.png'))
  expect(await save('/home/b.png')).toBe(join(settings.downloads, 'b.png'))
})

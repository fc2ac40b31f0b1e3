import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../testing/temporary-folder'
import { writeFileAtomic, writeStoreFile } from './write-atomic'

/** The error codes with which the next renames fail. */
const failures = vi.hoisted((): string[] => [])

vi.mock(import('node:fs'), async (importOriginal) => {
  const fs = await importOriginal()
  const renameSync: typeof fs.renameSync = (from, to) => {
    const code = failures.shift()
    if (code) throw Object.assign(new Error(code), { code })
    fs.renameSync(from, to)
  }
  return { ...fs, renameSync }
})

describe.each([
  ['writeStoreFile', async (path: string, text: string) => writeStoreFile(path, text)],
  ['writeFileAtomic', (path: string, text: string) => writeFileAtomic(path, Buffer.from(text))],
])('%s', (_, write) => {
  test.each([
    ['waits for a file that is briefly in use', ['EPERM', 'EBUSY'], 'new'],
    ['gives up on a file that stays in use', Array(50).fill('EBUSY'), 'old'],
    ['does not retry other errors', ['ENOSPC'], 'old'],
  ])('%s', async (_, codes, content) => {
    const path = join(temporaryFolder(), 'file')
    failures.length = 0
    await write(path, 'old')
    failures.push(...codes)
    const written = write(path, 'new')
    await (content === 'new' ? written : expect(written).rejects.toThrow(codes[0]))
    expect(readFileSync(path, 'utf8')).toBe(content)
  })

  test('a written file survives a power failure', async ({ skip }) => {
    const disk = join(temporaryFolder(), 'disk')
    writeFileSync(disk, '')
    truncateSync(disk, 16 * 2 ** 20)
    let mounted = ''
    try {
      execFileSync('mkfs.ext4', ['-q', disk], { stdio: 'pipe' })
      mounted = mountDisk(disk)
    } catch {
      skip('Mounting a disk image needs root and a loop device.')
    }
    await write(join(mounted, 'file'), 'text')

    // The copy has only what has reached the disk.
    copyFileSync(disk, `${disk}-copy`)
    expect(readFileSync(join(mountDisk(`${disk}-copy`), 'file'), 'utf8')).toBe('text')
  })
})

/** Mounts the disk image until the test ends. */
function mountDisk(image: string): string {
  const folder = `${image}-mounted`
  mkdirSync(folder)
  execFileSync('mount', ['-o', 'loop', image, folder], { stdio: 'pipe' })
  onTestFinished(() => void execFileSync('umount', [folder]))
  return folder
}

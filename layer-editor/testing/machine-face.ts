import { vi } from 'vitest'
import { buildSfnt, type SfntOptions } from '../../engine/fonts/testing/build-sfnt'

/** An installed face with a made-up file, or with a file of the given text. */
export function machineFace(family: string, file: SfntOptions | string = {}) {
  const content = typeof file === 'string' ? file : new Uint8Array(buildSfnt(file))
  return {
    family,
    fullName: `${family} Full`,
    postscriptName: family.replaceAll(' ', ''),
    blob: vi.fn(async () => new Blob([content])),
  }
}

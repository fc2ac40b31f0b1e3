import { rmSync } from 'node:fs'
import { join } from 'node:path'
import * as v from 'valibot'
import type { LocalImageRequest } from '../../../../contract/local-images'
import { readJsonFile } from '../../files/json-file-store'
import { writeStoreFile } from '../../files/write-atomic'
import { LocalImageRequestSchema } from '../../schemas/local-images'
import type { LocalImageJobItem } from './queue-records'

/**
 * Stores a revision's input images in one file per item. The queue file is rewritten synchronously
 * on every change, so megabytes of images in it would block the host.
 */
export interface InputImages {
  /** Moves the images out of the item's input. */
  store(item: LocalImageJobItem): void
  read(item: LocalImageJobItem): LocalImageRequest
  remove(item: LocalImageJobItem): void
}

export function createInputImages(folder: string): InputImages {
  const pathOf = ({ id }: LocalImageJobItem) => join(folder, `${id}.json`)
  return {
    store(item) {
      const { sourceImageDataUrl, annotationSnapshot, ...rest } = item.input
      if (!sourceImageDataUrl && !annotationSnapshot) return
      writeStoreFile(pathOf(item), JSON.stringify({ sourceImageDataUrl, annotationSnapshot }))
      item.input = rest
    },
    read: (item) => v.parse(LocalImageRequestSchema, readJsonFile(pathOf(item)) ?? {}),
    remove(item) {
      try {
        rmSync(pathOf(item), { force: true })
      } catch (error) {
        // The next launch retries the removal.
        console.error('Removing the input images of a finished item failed:', error)
      }
    },
  }
}

import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { LocalImageRequest } from '../../../contract/local-images'
import { readJsonObject, replaceFile } from '../files/json-file-store'
import type { LocalImageJobItem } from './queue-records'

/**
 * The pictures that a revision brings along, in a file for each item. The queue's own file is
 * written whole at every change; with megabytes of pictures in it each write would stop the host.
 */
export interface InputPictures {
  /** Moves the pictures out of the item's input. */
  store(item: LocalImageJobItem): void
  read(item: LocalImageJobItem): LocalImageRequest
  remove(item: LocalImageJobItem): void
}

export function createInputPictures(folder: string): InputPictures {
  const pathOf = ({ id }: LocalImageJobItem) => join(folder, `${id}.json`)
  return {
    store(item) {
      const { sourceImageDataUrl, annotationSnapshot, ...rest } = item.input
      if (!sourceImageDataUrl && !annotationSnapshot) return
      replaceFile(pathOf(item), JSON.stringify({ sourceImageDataUrl, annotationSnapshot }))
      item.input = rest
    },
    read: (item) => readJsonObject(pathOf(item)) ?? {},
    remove(item) {
      try {
        rmSync(pathOf(item), { force: true })
      } catch (error) {
        // The next start tries again.
        console.error('A picture of a finished revision could not be removed', error)
      }
    },
  }
}

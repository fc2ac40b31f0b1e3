/*
 * Keeps image files on disk, with their owner, type and name in a JSON collection. The id made by
 * `add` is both the record's key and the file's name, so `find` and `read` take the same id.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Collection, openCollection } from '../records/collection'
import { newId } from '../records/new-id'
import type { LayerFile } from './layer-document'

interface FileRecord {
  id: string
  ownerId: string
  mimeType: string
  /** The suggested file name for downloads. */
  name: string
}

/** The immutable image files of layer documents. */
export interface LayerFiles {
  add(file: Omit<FileRecord, 'id'> & { bytes: Buffer }): LayerFile
  find(id: string): FileRecord | undefined
  read(id: string): Buffer
}

export function openLayerFiles(folder: string): LayerFiles {
  const records: Collection<FileRecord> = openCollection(join(folder, 'layer-files.json'))
  const images = join(folder, 'layer-files')
  return {
    add({ bytes, ...file }) {
      const id = newId('layer-asset')
      mkdirSync(images, { recursive: true })
      // Written before the record, so a failed write leaves no record without a file.
      writeFileSync(join(images, id), bytes)
      records.put({ id, ...file })
      records.save()
      // The hash is not part of the record; callers must keep it.
      return { assetId: id, sha256: createHash('sha256').update(bytes).digest('hex') }
    },
    find: records.get,
    // Throws for an unknown id and checks no owner, so callers consult `find` first.
    read: (id) => readFileSync(join(images, id)),
  }
}

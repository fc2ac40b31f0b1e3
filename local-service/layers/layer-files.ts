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
  /** The name that a download proposes. */
  name: string
}

/** The pictures of layer documents, each written once and never changed. */
export interface LayerFiles {
  add(file: Omit<FileRecord, 'id'> & { bytes: Buffer }): LayerFile
  find(id: string): FileRecord | undefined
  read(id: string): Buffer
}

export function openLayerFiles(folder: string): LayerFiles {
  const records: Collection<FileRecord> = openCollection(join(folder, 'layer-files.json'))
  const pictures = join(folder, 'layer-files')
  return {
    add({ bytes, ...file }) {
      const id = newId('layer-asset')
      mkdirSync(pictures, { recursive: true })
      writeFileSync(join(pictures, id), bytes)
      records.put({ id, ...file })
      records.save()
      return { assetId: id, sha256: createHash('sha256').update(bytes).digest('hex') }
    },
    find: records.get,
    read: (id) => readFileSync(join(pictures, id)),
  }
}

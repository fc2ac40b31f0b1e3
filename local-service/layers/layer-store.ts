import { join } from 'node:path'
import { notFound } from '../http/refusal'
import type { FindPicture } from '../picture'
import type { ProjectRecord } from '../projects/project-record'
import { type Collection, openCollection } from '../records/collection'
import type { LayerDocumentRecord } from './layer-document'
import { type LayerFiles, openLayerFiles } from './layer-files'

export interface LayerOptions {
  /** Where documents and their pictures are kept. */
  folder: string
  findPicture: FindPicture
  projects: Collection<ProjectRecord>
  /** Separations move on by themselves while somebody looks at the document. */
  automatic?: boolean
}

/** What the operations on layer documents work on. */
export interface LayerStore extends LayerOptions {
  files: LayerFiles
  all(): LayerDocumentRecord[]
  get(id: string): LayerDocumentRecord
  keep(record: LayerDocumentRecord): LayerDocumentRecord
}

export function openLayerStore(options: LayerOptions): LayerStore {
  const documents: Collection<LayerDocumentRecord> = openCollection(
    join(options.folder, 'layer-documents.json'),
  )
  return {
    ...options,
    files: openLayerFiles(options.folder),
    all: documents.all,
    get(id) {
      const record = documents.get(id)
      if (!record) throw notFound('这个图层文档')
      return record
    },
    keep(record) {
      documents.put(record)
      documents.save()
      return record
    },
  }
}

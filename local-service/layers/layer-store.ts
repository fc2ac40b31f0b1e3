import { join } from 'node:path'
import { notFound } from '../http/http-error'
import type { FindSourceImage } from '../images/image-recipe'
import type { ProjectRecord } from '../projects/project-record'
import { type Collection, openCollection } from '../records/collection'
import type { LayerDocumentRecord } from './layer-document'
import { type LayerFiles, openLayerFiles } from './layer-files'
import type { SeparationFlaws } from './separation-flaws'

export interface LayerServiceDeps {
  /** Where documents and their images are kept. */
  folder: string
  findSourceImage: FindSourceImage
  projects: Collection<ProjectRecord>
  /** Separations advance automatically while the document is polled. */
  automatic?: boolean
}

/** Storage and dependencies of the layer document operations. */
export interface LayerStore extends LayerServiceDeps {
  files: LayerFiles
  /** The flaws to apply, once, to the next separation that produces a result. */
  nextFlaws: SeparationFlaws
  all(): LayerDocumentRecord[]
  get(id: string): LayerDocumentRecord
  save(record: LayerDocumentRecord): LayerDocumentRecord
}

export function openLayerStore(options: LayerServiceDeps): LayerStore {
  const documents: Collection<LayerDocumentRecord> = openCollection(
    join(options.folder, 'layer-documents.json'),
  )
  return {
    ...options,
    files: openLayerFiles(options.folder),
    nextFlaws: {},
    all: documents.all,
    get(id) {
      const record = documents.get(id)
      if (!record) throw notFound('这个图层文档')
      return record
    },
    save(record) {
      documents.put(record)
      documents.save()
      return record
    },
  }
}

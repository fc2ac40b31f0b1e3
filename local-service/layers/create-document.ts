/*
 * Finds or creates the layer document of a source image. The request's origin is validated and the
 * image looked up for the owner before existing documents are searched. A new document stores the
 * image bytes as its own file, takes its canvas from them and is linked to its project after it
 * has been saved.
 */
import { HttpError, notFound } from '../http/http-error'
import type { SourceImage } from '../images/image-recipe'
import { newId } from '../records/new-id'
import { newBody } from './document-body'
import type { LayerDocumentRecord } from './layer-document'
import type { LayerStore } from './layer-store'
import { readImageSize } from './read-image'

type Origin = LayerDocumentRecord['origin']

/** Returns the source image's document, creating it on first use. */
export async function findOrCreateDocument(
  store: LayerStore,
  ownerId: string,
  source: unknown,
): Promise<LayerDocumentRecord> {
  const origin = readOrigin(source)
  const image = await store.findSourceImage(ownerId, origin.kind, origin.id)
  if (!image) throw notFound('这张图片')

  // Nothing is awaited between this search and the save in `createDocument`, so two simultaneous
  // requests in this process cannot both create a document.
  const known = store
    .all()
    .find(
      (record) =>
        record.ownerId === ownerId &&
        record.origin.kind === origin.kind &&
        record.origin.id === origin.id,
    )
  return known ?? createDocument(store, ownerId, origin, image)
}

/**
 * Does not look for an existing document; callers that want one per image must search first.
 */
export function createDocument(
  store: LayerStore,
  ownerId: string,
  origin: Origin,
  { bytes, mimeType, projectId, recipe, name }: SourceImage,
): LayerDocumentRecord {
  const canvas = readImageSize(bytes)
  const file = store.files.add({ ownerId, mimeType, name: name ?? 'layer-source', bytes })
  const record = store.save({
    id: newId('layer-document'),
    ownerId,
    origin,
    revision: 1,
    projectId,
    sourceName: name ?? null,
    source: file,
    recipe,
    sourceIsEdited: false,
    cleanBackground: null,
    stableSeparationId: null,
    separation: null,
    exports: [],
    body: newBody(canvas, file.assetId),
  })
  linkToProject(store, record)
  return record
}

/** Links a layer-edit project to its first document, which the project then always opens. */
function linkToProject({ projects }: LayerStore, { id, projectId }: LayerDocumentRecord): void {
  // Does nothing without a project, for a project of another kind, or once a document is linked.
  const record = projectId ? projects.get(projectId) : undefined
  if (record?.project.project_kind !== 'layer_edit' || record.project.layer_document_id) return
  projects.put({ ...record, project: { ...record.project, layer_document_id: id } })
}

function readOrigin(source: unknown): Origin {
  // The fallback makes a null or missing source end in `SOURCE_INVALID` instead of a type error.
  const { kind, id } = (source ?? {}) as Partial<Record<keyof Origin, unknown>>
  if ((kind !== 'variant' && kind !== 'asset') || typeof id !== 'string' || !id) {
    throw new HttpError(400, 'SOURCE_INVALID', '图片来源无效。')
  }
  return { kind, id }
}

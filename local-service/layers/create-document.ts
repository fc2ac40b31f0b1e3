import { notFound, Refusal } from '../http/refusal'
import { newId } from '../records/new-id'
import type { LayerDocumentRecord } from './layer-document'
import type { LayerStore } from './layer-store'
import { newBody } from './new-body'
import { pictureSize } from './read-picture'

type Origin = LayerDocumentRecord['origin']

/** The picture's document; it is made when the picture is opened for the first time. */
export async function openPicture(
  store: LayerStore,
  ownerId: string,
  source: unknown,
): Promise<LayerDocumentRecord> {
  const origin = readOrigin(source)
  const picture = await store.findPicture(ownerId, origin.kind, origin.id)
  if (!picture) throw notFound('这张图片')

  const known = store
    .all()
    .find(
      (record) =>
        record.ownerId === ownerId &&
        record.origin.kind === origin.kind &&
        record.origin.id === origin.id,
    )
  if (known) return known

  const { bytes, mimeType, projectId, recipe, name = null } = picture
  const canvas = pictureSize(bytes)
  const file = store.files.add({ ownerId, mimeType, name: name ?? 'layer-source', bytes })
  const record = store.keep({
    id: newId('layer-document'),
    ownerId,
    origin,
    revision: 1,
    projectId,
    sourceName: name,
    source: file,
    recipe,
    sourceIsEdited: false,
    cleanBackground: null,
    stableSeparationId: null,
    separation: null,
    exports: [],
    body: newBody(canvas, file.assetId),
  })
  nameInProject(store, record)
  return record
}

/** A project that holds only layer work opens with its first document. */
function nameInProject({ projects }: LayerStore, { id, projectId }: LayerDocumentRecord): void {
  const record = projectId ? projects.get(projectId) : undefined
  if (record?.project.project_kind !== 'layer_edit' || record.project.layer_document_id) return
  projects.put({ ...record, project: { ...record.project, layer_document_id: id } })
}

function readOrigin(source: unknown): Origin {
  const { kind, id } = (source ?? {}) as Partial<Record<keyof Origin, unknown>>
  if ((kind !== 'variant' && kind !== 'asset') || typeof id !== 'string' || !id) {
    throw new Refusal(400, 'SOURCE_INVALID', '图片来源无效。')
  }
  return { kind, id }
}

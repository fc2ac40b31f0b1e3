import type { QueryClient } from '@tanstack/react-query'
import { type LayerSource, layerEntryKey } from '../../api/layer-editor-open-url'
import { PROJECT_LIST_KEY } from '../../api/queries/project-list'
import { projectAssetsKey, projectKey, runtimeKey } from '../../api/queries/query-keys'
import { createLayerDocument } from '../../layer-host/layer-documents'
import {
  getLayerHost,
  type LayerDocumentSource,
  type LocalSourceEvents,
} from '../../layer-host/layer-host'
import type { FinalSaves } from './create-final-saves'
import { storeLayerDocument } from './layer-document-query'

/** Finds or creates the layer document of the image named in the query, and returns its id. */
export async function openLayerSource(
  { queryClient, finalSaves }: { queryClient: QueryClient; finalSaves: FinalSaves },
  query: URLSearchParams,
  events: LocalSourceEvents,
): Promise<string> {
  const { source, entry } = parseSourceQuery(query)
  const documentSource = await toDocumentSource(source, events)
  events.onStage('正在准备图层文档…')
  await finalSaves.settle()
  const { document } = await createLayerDocument(documentSource, `layer-entry:${entry}`)
  // When the response has only the id, the document page fetches the rest.
  if ('document' in document) storeLayerDocument(queryClient, { document })
  // Opening the image again gets a new entry id.
  queryClient.removeQueries({ queryKey: layerEntryKey(source) })
  if (source.kind === 'local') refreshProject(queryClient, source.projectId)
  return document.id
}

function parseSourceQuery(query: URLSearchParams): { source: LayerSource; entry: string } {
  const kind = query.get('kind')
  const id = query.get('source')
  const entry = query.get('entry')
  const isKnownKind = kind === 'variant' || kind === 'asset' || kind === 'local'
  if (!isKnownKind || !id || !entry) throw new Error('图片来源无效，请返回项目重新打开。')
  return { source: { kind, id, projectId: query.get('project') ?? '' }, entry }
}

async function toDocumentSource(
  { kind, id, projectId }: LayerSource,
  events: LocalSourceEvents,
): Promise<LayerDocumentSource> {
  if (kind !== 'local') return { kind, id }
  const host = getLayerHost()
  if (!host) throw new Error('请在 Desktop 中打开本机图片。')
  return host.prepareLocalSource(id, projectId, events)
}

/** Invalidates the project's queries, which the upload of a local image makes stale. */
function refreshProject(queryClient: QueryClient, projectId: string): void {
  const staleKeys = [
    projectAssetsKey(projectId),
    runtimeKey(projectId),
    projectKey(projectId),
    PROJECT_LIST_KEY,
  ]
  for (const queryKey of staleKeys) void queryClient.invalidateQueries({ queryKey })
}

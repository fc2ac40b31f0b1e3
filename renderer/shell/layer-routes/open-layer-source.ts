import type { QueryClient } from '@tanstack/react-query'
import { PROJECT_LIST_KEY } from '../frame/project-list'
import { createLayerDocument } from '../layer-host/layer-documents'
import {
  getLayerHost,
  type LayerDocumentSource,
  type LocalSourceEvents,
} from '../layer-host/layer-host'
import { projectAssetsKey, projectKey, runtimeKey } from '../queries/project-keys'
import { lastSaveDone } from './last-save'
import { storeLayerDocument } from './layer-document-query'
import { type LayerSource, layerEntryKey } from './layer-editor-open-url'

/** Finds or makes the layer document of the picture that the query names; gives its id. */
export async function openLayerSource(
  queries: QueryClient,
  query: URLSearchParams,
  events: LocalSourceEvents,
): Promise<string> {
  const { source, entry } = readQuery(query)
  const documentSource = await prepare(source, events)
  events.onStage('正在准备图层文档…')
  await lastSaveDone(queries)
  const answer = await createLayerDocument(documentSource, `layer-entry:${entry}`)
  // A service may answer with little more than the id; the page then reads the rest.
  if (answer.document.document && answer.document.source_url) storeLayerDocument(queries, answer)
  // The next opening of this picture is another one.
  queries.removeQueries({ queryKey: layerEntryKey(source) })
  if (source.kind === 'local') refreshProject(queries, source.projectId)
  return answer.document.id
}

function readQuery(query: URLSearchParams): { source: LayerSource; entry: string } {
  const kind = query.get('kind')
  const id = query.get('source')
  const entry = query.get('entry')
  const isKnown = kind === 'variant' || kind === 'asset' || kind === 'local'
  if (!isKnown || !id || !entry) throw new Error('图片来源无效，请返回项目重新打开。')
  return { source: { kind, id, projectId: query.get('project') ?? '' }, entry }
}

async function prepare(
  { kind, id, projectId }: LayerSource,
  events: LocalSourceEvents,
): Promise<LayerDocumentSource> {
  if (kind !== 'local') return { kind, id }
  const host = getLayerHost()
  if (!host) throw new Error('请在 Desktop 中打开本机图片。')
  return host.prepareLocalSource(id, projectId, events)
}

/** The upload has changed the project. */
function refreshProject(queries: QueryClient, projectId: string): void {
  const changed = [
    projectAssetsKey(projectId),
    runtimeKey(projectId),
    projectKey(projectId),
    PROJECT_LIST_KEY,
  ]
  for (const queryKey of changed) void queries.invalidateQueries({ queryKey })
}

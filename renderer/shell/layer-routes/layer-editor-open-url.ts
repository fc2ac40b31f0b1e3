import type { QueryClient } from '@tanstack/react-query'

/** A picture that the layer editor can make a document of. */
export interface LayerSource {
  /** "local": saved on this machine. */
  readonly kind: 'variant' | 'asset' | 'local'
  readonly id: string
  /** "" outside a project. */
  readonly projectId: string
}

export function layerEntryKey({ kind, projectId, id }: LayerSource): string[] {
  return ['layer-entry', kind, projectId, id]
}

/**
 * Leads into the layer editor. Every try carries the same entry id, so that a repeat makes no second
 * document; whoever opens the document removes `layerEntryKey` from the cache.
 */
export async function layerEditorOpenUrl(
  queryClient: QueryClient,
  source: LayerSource,
): Promise<string> {
  const entry = await queryClient.fetchQuery({
    queryKey: layerEntryKey(source),
    queryFn: () => crypto.randomUUID(),
    networkMode: 'always',
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: Number.POSITIVE_INFINITY,
  })
  const query = new URLSearchParams({
    kind: source.kind,
    source: source.id,
    project: source.projectId,
    entry,
  })
  return `/agent/layer-editor/open?${query}`
}

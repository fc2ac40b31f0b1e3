import type { QueryClient } from '@tanstack/react-query'

/** An image that can be opened in the layer editor. */
export interface LayerSource {
  /** "local": saved on this machine. */
  readonly kind: 'variant' | 'asset' | 'local'
  readonly id: string
  /** Empty when the image belongs to no project. */
  readonly projectId: string
}

export function layerEntryKey({ kind, projectId, id }: LayerSource): string[] {
  return ['layer-entry', kind, projectId, id]
}

/**
 * The URL that opens an image in the layer editor. Retries get the same entry id, so they create no
 * second document; `openLayerSource` clears the id once the document exists.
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

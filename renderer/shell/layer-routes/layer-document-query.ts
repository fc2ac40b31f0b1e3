import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { getLayerDocument, type LayerDocumentResponse } from '../../layer-host/layer-documents'
import { useFinalSaves } from './final-saves'

const STALE_TIME_MS = 10_000

const layerDocumentKey = (documentId: string) => ['layer-document', documentId]

/** Fetches the document, unless `openLayerSource` has just cached it. */
export function useLayerDocument(documentId: string) {
  const queryClient = useQueryClient()
  const finalSaves = useFinalSaves()
  const query = useQuery({
    queryKey: layerDocumentKey(documentId),
    queryFn: async () => {
      await finalSaves.settle()
      return getLayerDocument(documentId)
    },
    staleTime: STALE_TIME_MS,
  })
  const { isFetching } = query
  useEffect(() => {
    if (isFetching) return
    // The editor saves without updating the cache, so the next mount must refetch.
    void queryClient.invalidateQueries({
      queryKey: layerDocumentKey(documentId),
      refetchType: 'none',
    })
  }, [queryClient, documentId, isFetching])
  return query
}

/** Refetches the document; an editor that shows it restarts with the new copy. */
export function refetchLayerDocument(queryClient: QueryClient, documentId: string): void {
  void queryClient.invalidateQueries({ queryKey: layerDocumentKey(documentId) })
}

export function storeLayerDocument(
  queryClient: QueryClient,
  response: LayerDocumentResponse,
): void {
  queryClient.setQueryData(layerDocumentKey(response.document.id), response)
}

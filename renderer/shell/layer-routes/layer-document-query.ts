import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { getLayerDocument, type LayerDocumentAnswer } from '../layer-host/layer-documents'
import { lastSaveDone } from './last-save'

const FRESH_MS = 10_000

const layerDocumentKey = (documentId: string) => ['layer-document', documentId]

/** The document as the service has it; one that was opened a moment ago is not read again. */
export function useLayerDocument(documentId: string) {
  const queries = useQueryClient()
  const query = useQuery({
    queryKey: layerDocumentKey(documentId),
    queryFn: async () => {
      await lastSaveDone(queries)
      return getLayerDocument(documentId)
    },
    staleTime: FRESH_MS,
  })
  const { isFetching } = query
  useEffect(() => {
    if (isFetching) return
    // An editor saves what it changes by itself: whoever shows the document next must read it again.
    void queries.invalidateQueries({ queryKey: layerDocumentKey(documentId), refetchType: 'none' })
  }, [queries, documentId, isFetching])
  return query
}

export function storeLayerDocument(queries: QueryClient, answer: LayerDocumentAnswer): void {
  queries.setQueryData(layerDocumentKey(answer.document.id), answer)
}

import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query'
import type { LayerDocument } from '../../../contract/layer-editor'
import { getLayerDocument, type LayerDocumentAnswer } from '../layer-host/layer-documents'
import { lastSaveDone } from './last-save'

const FRESH_MS = 10_000

const layerDocumentKey = (documentId: string) => ['layer-document', documentId]

/** The document as the service has it; one that was opened a moment ago is not read again. */
export function useLayerDocument(documentId: string) {
  const queries = useQueryClient()
  return useQuery({
    queryKey: layerDocumentKey(documentId),
    queryFn: async () => {
      await lastSaveDone(queries)
      return getLayerDocument(documentId)
    },
    staleTime: FRESH_MS,
  })
}

export function storeLayerDocument(queries: QueryClient, answer: LayerDocumentAnswer): void {
  queries.setQueryData(layerDocumentKey(answer.document.id), answer)
}

/** An editor saves by itself: whoever shows the document after it must read it again. */
export function outdateLayerDocument(queries: QueryClient, { id }: LayerDocument): void {
  void queries.invalidateQueries({ queryKey: layerDocumentKey(id), refetchType: 'none' })
}

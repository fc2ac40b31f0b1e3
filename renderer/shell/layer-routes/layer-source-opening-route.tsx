/*
 * Turns a URL that names an image into a redirect to its document page. The query runs
 * `openLayerSource`, whose events update the stage and preview in the loading shell until a
 * document id arrives. After a failure, the retry button runs the query again with the same URL
 * and so with the same entry id.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { Navigate, useLocation, useSearchParams } from 'react-router'
import { errorMessageText } from '../../api/client/error-message-text'
import { layerDocumentPath } from '../../api/page-paths'
import { useFinalSaves } from './final-saves'
import { LayerLoadingShell } from './layer-loading-shell'
import { openLayerSource } from './open-layer-source'

/** Resolves an image to its layer document and redirects to it. */
export function LayerSourceOpeningRoute() {
  const queryClient = useQueryClient()
  const finalSaves = useFinalSaves()
  const [query] = useSearchParams()
  const { state } = useLocation()
  const [stage, setStage] = useState('正在准备图层文档…')
  const [preview, setPreview] = useState<string>()
  const {
    data: documentId,
    error,
    refetch,
  } = useQuery({
    queryKey: ['layer-source-opening', query.toString()],
    queryFn: () =>
      openLayerSource({ queryClient, finalSaves }, query, {
        onStage: setStage,
        onPreview: setPreview,
      }),
    // The result never goes stale, so returning to this URL creates no second document.
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
  // `replace` drops this URL from the history, so going back does not redirect forward again.
  // Passing `state` on lets the next loading shell show the same `layerPreview`.
  if (documentId) return <Navigate to={layerDocumentPath(documentId)} replace state={state} />
  return (
    <LayerLoadingShell
      stage={stage}
      error={error ? errorMessageText(error, '图片准备失败，请重试。') : undefined}
      onRetry={refetch}
      previewUrl={preview}
    />
  )
}

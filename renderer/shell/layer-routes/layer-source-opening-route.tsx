import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { Navigate, useLocation, useSearchParams } from 'react-router'
import { errorMessageText } from '../desktop-client/error-message-text'
import { layerDocumentPath } from '../frame/page-paths'
import { LayerLoadingShell } from './layer-loading-shell'
import { openLayerSource } from './open-layer-source'

/** Leads from a picture to its layer document. */
export function LayerSourceOpeningRoute() {
  const queries = useQueryClient()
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
    queryFn: () => openLayerSource(queries, query, { onStage: setStage, onPreview: setPreview }),
    // One address stands for one opening: coming back to it makes no second document.
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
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

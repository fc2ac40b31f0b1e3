import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { Button } from '../../ui/button'
import { PageFailure } from '../../ui/page-state'
import { errorMessageText } from '../desktop-client/error-message-text'
import { ToastProvider } from '../frame/toast'
import { desktopLayerHost } from '../layer-host/desktop-layer-host'
import { getLayerHost, setLayerHost } from '../layer-host/layer-host'
import { useDesktopEnvironment } from '../queries/desktop-environment'
import { lastSaveDone } from './last-save'
import { LayerEditorDocumentPage } from './layer-editor-document-page'
import { LayerLoadingShell } from './layer-loading-shell'
import { LayerSourceOpeningRoute } from './layer-source-opening-route'
import { useNarrowScreen } from './narrow-screen'
import { loadLayerEditorModule } from './start-layer-editor'

/** Gives the layer editor its host and shows a document, or opens a picture first. */
export function DesktopLayerEditorPage() {
  const { documentId = '' } = useParams()
  const { isInstalled, error, refetch } = useInstalledLayerHost()
  const isNarrow = useNarrowScreen()
  useEffect(() => {
    // Early, beside the document; a failure shows when the editor starts.
    if (!isNarrow) loadLayerEditorModule().catch(() => {})
  }, [isNarrow])

  if (error) {
    return (
      <PageFailure text={errorMessageText(error, '桌面编辑器初始化失败。 ')}>
        <Button onClick={() => refetch()}>重试</Button>
      </PageFailure>
    )
  }
  if (!isInstalled) return <LayerLoadingShell stage="正在初始化桌面图层编辑器…" />
  return (
    <ToastProvider>
      {documentId === 'open' ? (
        <LayerSourceOpeningRoute />
      ) : (
        <LayerEditorDocumentPage key={documentId} documentId={documentId} />
      )}
    </ToastProvider>
  )
}

function useInstalledLayerHost() {
  const queries = useQueryClient()
  const { data: environment, error, refetch } = useDesktopEnvironment()
  const [isInstalled, setInstalled] = useState(false)
  useEffect(() => {
    if (!environment) return
    const host = desktopLayerHost(environment)
    setLayerHost(host)
    setInstalled(true)
    return () => {
      // The editor's last save still goes through it.
      void lastSaveDone(queries).then(() => {
        if (getLayerHost() === host) setLayerHost(null)
      })
    }
  }, [environment, queries])
  return { isInstalled, error, refetch }
}

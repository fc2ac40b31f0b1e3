import { useCallback, useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { desktopClient } from '../../api/client/desktop-client'
import { errorMessageText } from '../../api/client/error-message-text'
import { useDesktopEnvironment } from '../../api/queries/desktop-environment'
import { createDesktopLayerHost } from '../../layer-host/desktop-layer-host'
import { getLayerHost, setLayerHost } from '../../layer-host/layer-host'
import { Button } from '../../ui/button'
import { PageError } from '../../ui/feedback/page-state'
import { ToastProvider, useToast } from '../frame/toast'
import { useFinalSaves } from './final-saves'
import { LayerEditorDocumentPage } from './layer-editor-document-page'
import { LayerLoadingShell } from './layer-loading-shell'
import { LayerSourceOpeningRoute } from './layer-source-opening-route'
import { loadLayerEditorModule } from './start-layer-editor'
import { useWideScreen } from './use-wide-screen'

export function DesktopLayerEditorPage() {
  return (
    <ToastProvider>
      <HostedLayerEditor />
    </ToastProvider>
  )
}

/** Installs the layer host, then renders the editor route. */
function HostedLayerEditor() {
  const { isInstalled, error, refetch } = useInstalledLayerHost()
  const isNarrow = !useWideScreen()
  useEffect(() => {
    // Preloads the editor while the document loads; a failure is reported when it starts.
    if (!isNarrow) loadLayerEditorModule().catch(() => {})
  }, [isNarrow])

  if (error) {
    return (
      <PageError text={errorMessageText(error, '桌面编辑器初始化失败。 ')}>
        <Button onClick={() => refetch()}>重试</Button>
      </PageError>
    )
  }
  if (!isInstalled) return <LayerLoadingShell stage="正在初始化桌面图层编辑器…" />
  return <LayerEditorRoute />
}

/** The document id "open" stands for an image that has yet to be resolved to its document. */
function LayerEditorRoute() {
  const { documentId = '' } = useParams()
  if (documentId === 'open') return <LayerSourceOpeningRoute />
  return <LayerEditorDocumentPage key={documentId} documentId={documentId} />
}

function useInstalledLayerHost() {
  const finalSaves = useFinalSaves()
  const offerSignIn = useSignInOffer()
  const { data: environment, error, refetch } = useDesktopEnvironment()
  const [isInstalled, setInstalled] = useState(false)
  useEffect(() => {
    if (!environment) return
    const host = createDesktopLayerHost(environment, offerSignIn)
    setLayerHost(host)
    setInstalled(true)
    return () => {
      // The editor's final save, and a retry of it, still need the host.
      void finalSaves.finished().then(() => {
        if (getLayerHost() === host) setLayerHost(null)
      })
    }
  }, [environment, finalSaves, offerSignIn])
  return { isInstalled, error, refetch }
}

/**
 * The editor can't be left with unsaved layers, so the user signs in from here. The host then reloads
 * this page, which saves first.
 */
function useSignInOffer(): () => void {
  const { pushToast } = useToast()
  return useCallback(() => {
    async function signIn(): Promise<void> {
      try {
        await desktopClient.auth.openRemoteLogin(location.pathname + location.search)
      } catch (error) {
        pushToast(errorMessageText(error, '无法打开远程登录页，请稍后重试'), 'error')
      }
    }
    pushToast('登录已失效，重新登录后会保存修改。', 'error', { label: '登录', onClick: signIn })
  }, [pushToast])
}

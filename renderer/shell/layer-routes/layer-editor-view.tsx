import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import type { LayerDocument } from '../../../contract/layer-editor'
import { Button } from '../../ui/button'
import { MessageLine } from '../../ui/marks'
import { useToast } from '../frame/toast'
import { resolveLayerAssetUrl } from '../layer-host/layer-assets'
import { useCurrentUser } from '../routes/current-user'
import { avatarImageUrl } from '../static-images/picture-url'
import { keepLastSave } from './last-save'
import './layer-editor-view.css'
import { LayerLoadingShell } from './layer-loading-shell'
import { ReviewControlsGuide } from './review-controls-guide'
import { startLayerEditor } from './start-layer-editor'

/** Runs the editor as long as it is mounted. */
export function LayerEditorView({
  document,
  onRetry,
}: {
  document: LayerDocument
  onRetry: () => void
}) {
  const host = useRef<HTMLDivElement>(null)
  const queries = useQueryClient()
  const navigate = useNavigate()
  const { pushToast } = useToast()
  const { data: user } = useCurrentUser()
  const [isReady, setReady] = useState(false)
  const [stage, setStage] = useState<string>()
  const [error, setError] = useState<string>()

  const start = useEffectEvent((element: HTMLElement) => {
    return startLayerEditor(element, {
      document,
      currentUser: user
        ? { displayName: user.display_name, avatarUrl: avatarImageUrl(user.avatar_url) || null }
        : null,
      onStage: setStage,
      onReady: () => setReady(true),
      onFailure: setError,
      onNavigateWorkspace: () => void navigate('/index'),
      onNavigateProject: (id) => void navigate(`/agent?project_id=${encodeURIComponent(id)}`),
      onNotify: pushToast,
    })
  })
  useEffect(() => {
    const endEditor = start(host.current!)
    const end = (closing?: BeforeUnloadEvent) => {
      const save = endEditor()
      if (save) keepLastSave(queries, save, closing)
    }
    window.addEventListener('beforeunload', end)
    return () => {
      window.removeEventListener('beforeunload', end)
      end()
    }
  }, [queries])
  const onPageShow = useEffectEvent((event: PageTransitionEvent) => {
    // The browser brings the page back as it was left: with an editor that has ended.
    if (event.persisted) onRetry()
  })
  useEffect(() => {
    const listener = (event: PageTransitionEvent) => onPageShow(event)
    window.addEventListener('pageshow', listener)
    return () => window.removeEventListener('pageshow', listener)
  }, [])

  return (
    <>
      <div ref={host} className="layer-editor-host" inert={!isReady} />
      {!isReady && (
        <LayerLoadingShell
          stage={stage}
          error={error}
          onRetry={onRetry}
          previewUrl={resolveLayerAssetUrl(document.source_url)}
        />
      )}
      {isReady && error && (
        <div className="layer-editor-alert">
          <MessageLine tone="bad">
            {error}
            <Button size="compact" onClick={onRetry}>
              重试
            </Button>
          </MessageLine>
        </div>
      )}
      {user && <ReviewControlsGuide host={host} userId={user.id} />}
    </>
  )
}

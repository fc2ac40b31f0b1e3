import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import type { LayerDocument } from '../../../contract/layer-editor'
import { Button } from '../../ui/button'
import { MessageLine } from '../../ui/marks'
import { projectPath } from '../frame/page-paths'
import { useToast } from '../frame/toast'
import { resolveLayerAssetUrl } from '../layer-host/layer-assets'
import { avatarImageUrl } from '../pictures/picture-url'
import { useCurrentUser } from '../queries/current-user'
import { keepLastSave } from './last-save'
import './layer-editor-view.css'
import { LayerLoadingShell } from './layer-loading-shell'
import { ReviewControlsGuide } from './review-controls-guide'
import { startLayerEditor } from './start-layer-editor'

const STAYS_AFTER_MS = 1000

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
      onNavigateProject: (id) => void navigate(projectPath(id)),
      onNotify: pushToast,
    })
  })
  const startAnew = useEffectEvent(onRetry)
  useEffect(() => {
    const endEditor = start(host.current!)
    let staying: ReturnType<typeof setTimeout> | undefined
    const end = (closing?: BeforeUnloadEvent) => {
      const save = endEditor()
      if (save) keepLastSave(queries, save, closing)
    }
    const onBeforeUnload = (event: BeforeUnloadEvent) => {
      end(event)
      // The page may stay for its save or be refused its way, or the browser brings it back later.
      staying = setTimeout(startAnew, STAYS_AFTER_MS)
    }
    window.addEventListener('beforeunload', onBeforeUnload)
    return () => {
      window.removeEventListener('beforeunload', onBeforeUnload)
      clearTimeout(staying)
      end()
    }
  }, [queries])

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

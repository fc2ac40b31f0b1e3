/*
 * Mounts the layer editor into a host element and links it to routing, toasts, the query cache and
 * the final save. One effect owns the editor's life: it starts the editor, guards against leaving,
 * and on cleanup disposes it and hands any pending save to `finalSaves`. Until the editor reports
 * ready, the host is inert and the loading shell is shown with the stage or the error; an error
 * after that appears in an alert.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import type { LayerDocument } from '../../../contract/layer-document'
import { projectPath } from '../../api/page-paths'
import { useCurrentUser } from '../../api/queries/current-user'
import { PROJECT_LIST_KEY } from '../../api/queries/project-list'
import { avatarImageUrl } from '../../images/image-url'
import { resolveLayerAssetUrl } from '../../layer-host/layer-assets'
import { Button } from '../../ui/button'
import { InlineAlert } from '../../ui/feedback/inline-alert'
import { useConfirmation } from '../../ui/overlays/use-confirmation'
import { useToast } from '../frame/toast'
import { useFinalSaves } from './final-saves'
import { guardLeaving } from './guard-leaving'
import { refetchLayerDocument } from './layer-document-query'
import './layer-editor-view.css'
import { LayerLoadingShell } from './layer-loading-shell'
import { ReviewControlsGuide } from './review-controls-guide'
import { startLayerEditor } from './start-layer-editor'

/**
 * Leaving disposes the editor, so a page that is still alive after this delay gets a new one
 * through `onRetry`.
 */
const RESTART_DELAY_MS = 1000

export interface LayerEditorViewProps {
  document: LayerDocument
  /** Empty while leaving loses nothing. */
  leaveQuestion: string
  onLeaveQuestionChange: (leaveQuestion: string) => void
  onRetry: () => void
}

/** Runs the editor while mounted. */
export function LayerEditorView({
  document,
  leaveQuestion,
  onLeaveQuestionChange,
  onRetry,
}: LayerEditorViewProps) {
  const host = useRef<HTMLDivElement>(null)
  const finalSaves = useFinalSaves()
  const navigate = useNavigate()
  const queryClient = useQueryClient()
  const { pushToast } = useToast()
  const { data: user } = useCurrentUser()
  const { confirm, dialog } = useConfirmation()
  const [isReady, setReady] = useState(false)
  const [stage, setStage] = useState<string>()
  const [error, setError] = useState<string>()

  // A double click must not add two history entries.
  const leaveFor = (path: string) =>
    void navigate(path, { replace: location.pathname + location.search === path })

  // As an effect event, this reads the current props and user without being a dependency, so a
  // refetched user or a new callback does not restart the editor.
  const start = useEffectEvent((element: HTMLElement, dispose: () => void) => {
    return startLayerEditor(element, {
      document,
      currentUser: user
        ? { displayName: user.display_name, avatarUrl: avatarImageUrl(user.avatar_url) || null }
        : null,
      onStage: setStage,
      onReady: () => setReady(true),
      onFailure: setError,
      // Disposing comes first, so that the crashed editor can still hand over a save. Clearing
      // `isReady` then brings back the loading shell, which shows the error with a retry button.
      onCrash() {
        dispose()
        setReady(false)
        setError('编辑器出现异常，请重试或返回项目。')
      },
      onLeaveQuestionChange,
      onNavigateWorkspace: () => leaveFor('/index'),
      onNavigateProject: (id) => leaveFor(projectPath(id)),
      onProjectRenamed: () => void queryClient.invalidateQueries({ queryKey: PROJECT_LIST_KEY }),
      onNotify: pushToast,
    })
  })
  const restart = useEffectEvent(onRetry)
  // Read at the moment of leaving, so the guard follows changes to `leaveQuestion` without being
  // set up again.
  const needsConfirmation = useEffectEvent(() => leaveQuestion !== '')
  const confirmLeaving = useEffectEvent(() => confirm(leaveQuestion))
  useEffect(() => {
    // `dispose` is declared further down, so the arrow function delays reading it until a crash;
    // naming it directly here would throw.
    const disposeEditor = start(host.current!, () => dispose())
    let restartTimer: ReturnType<typeof setTimeout> | undefined
    const refetch = () => refetchLayerDocument(queryClient, document.id)
    // Can run several times, for instance on unload and again at cleanup. The disposer from
    // `startLayerEditor` returns undefined once the editor is gone, so the same save is not
    // tracked twice.
    const dispose = (unloadEvent?: BeforeUnloadEvent) => {
      const save = disposeEditor()
      if (save !== undefined) finalSaves.track(save, { unloadEvent, onRetry: refetch })
    }
    const onUnload = (event?: BeforeUnloadEvent) => {
      dispose(event)
      // Comes after `dispose`, so that the final save is already tracked when the unload resumes.
      if (!event) finalSaves.resumeUnload()
      // The page can outlive `beforeunload`: the close is postponed for the save, the navigation is
      // blocked, or the page returns from the back/forward cache.
      restartTimer = setTimeout(restart, RESTART_DELAY_MS)
    }
    const guard = new AbortController()
    guardLeaving({ needsConfirmation, confirm: confirmLeaving, onUnload }, guard.signal)
    return () => {
      guard.abort()
      // A restart still pending would otherwise call `onRetry` for a view that is gone and remount
      // whatever replaced it.
      clearTimeout(restartTimer)
      dispose()
    }
  }, [finalSaves, queryClient, document.id])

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
          <InlineAlert tone="error">
            {error}
            <Button size="compact" onClick={onRetry}>
              重试
            </Button>
          </InlineAlert>
        </div>
      )}
      {user && <ReviewControlsGuide host={host} userId={user.id} />}
      {dialog}
    </>
  )
}

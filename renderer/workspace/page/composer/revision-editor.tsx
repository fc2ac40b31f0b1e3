import { useEffect, useState } from 'react'
import { resolveMediaUrl } from '../../../images/media-url'
import { Button } from '../../../ui/button'
import { AnnotationEditorLoader } from '../../annotations/annotation-editor-loader'
import type { AnnotationSource } from '../../annotations/image-annotation-editor'
import { isRequestPending } from '../../controller/selectors/activity'
import { lacksCredits } from '../../controller/selectors/job'
import { localConversation } from '../../controller/selectors/project'
import type { WorkspaceState } from '../../controller/state/workspace-state'
import { useWorkspace, useWorkspaceOperations } from '../../controller/use-workspace'
import { openRecharge } from '../open-recharge'
import { useComposerInput } from './composer-input'
import {
  type ComposerSize,
  WorkspaceComposer,
  type WorkspaceComposerProps,
} from './workspace-composer'

/** The annotation editor for the image being revised, with the composer inside it. */
export function RevisionEditor({ composer }: { composer: ComposerSize }) {
  const source = useWorkspace(annotationSource)
  const draft = useWorkspace((state) => ({
    feedback: state.composerText,
    annotations: state.annotations,
  }))
  const busy = useWorkspace((state) =>
    isRequestPending(state, 'reviseVariantOnServer', 'reviseWithLocalModel'),
  )
  const error = useWorkspace((state) => localConversation(state).revisionError)
  const isOutOfCredits = useWorkspace(lacksCredits)
  const { editRevision, sendComposer, closeRevision } = useWorkspaceOperations()
  useFocusAfterClosing()
  return (
    <AnnotationEditorLoader
      source={source}
      draft={draft}
      onChange={editRevision}
      onSubmit={sendComposer}
      onClose={closeRevision}
      busy={busy}
      error={error || undefined}
      slots={{
        composer: (slot) => <RevisionComposer {...composer} annotationEditor={slot} />,
        headerActions: isOutOfCredits && <Button onClick={openRecharge}>积分不足，前往充值</Button>,
      }}
    />
  )
}

/** Moves the focus to the conversation's composer, or back to the opener if that is hidden. */
function useFocusAfterClosing() {
  const composerInput = useComposerInput()
  const [opener] = useState(() => document.activeElement)
  useEffect(
    () => () => {
      for (const target of [composerInput.current, opener]) {
        if (document.activeElement !== document.body) return
        if (target instanceof HTMLElement) target.focus()
      }
    },
    [composerInput, opener],
  )
}

/** Mounts once the image has loaded, and takes the focus unless the user is typing elsewhere. */
function RevisionComposer(props: WorkspaceComposerProps) {
  const input = useComposerInput()
  useEffect(() => {
    // A failed revision opens the editor by itself, perhaps while a project is being renamed.
    if (!(document.activeElement instanceof HTMLInputElement)) input.current?.focus()
  }, [input])
  return <WorkspaceComposer {...props} />
}

function annotationSource({ revision, apiBaseUrl }: WorkspaceState): AnnotationSource {
  if (revision?.kind === 'local') {
    return { id: revision.image.id, url: revision.image.imageUrl, alt: '待批注本机候选图' }
  }
  return {
    id: revision?.image.id ?? '',
    url: resolveMediaUrl(revision?.image.image_url, apiBaseUrl),
    alt: '待批注候选图',
  }
}

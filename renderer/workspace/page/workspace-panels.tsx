/*
 * Arranges the conversation side and the artwork pane, and swaps the conversation, its header and
 * the composer for the revision editor while revising. The hidden side comes from the shared
 * artwork view and becomes a class name such as `hide-chat`; the tabs and the resizer change that
 * same state.
 */
import { type CSSProperties, useState } from 'react'
import { PaneResizer } from '../artwork/pane-resizer'
import { useWorkspace } from '../controller/use-workspace'
import { ArtworkPane } from './artwork/artwork-pane'
import { useArtworkView } from './artwork/artwork-view'
import { ViewTabs } from './artwork/view-tabs'
import { RevisionEditor } from './composer/revision-editor'
import { WorkspaceComposer } from './composer/workspace-composer'
import { Conversation } from './timeline/conversation'
import { ConversationHeader } from './timeline/conversation-header'
import './workspace-panels.css'

/** The conversation and artwork panes; during a revision the editor replaces the conversation. */
export function WorkspacePanels({ revising }: { revising: boolean }) {
  const { hiddenSide, hide } = useArtworkView()
  // Serves as the key of `Conversation`, so switching projects remounts it and local state of one
  // project does not carry over to the next.
  const projectId = useWorkspace((state) => state.projectId)
  // Kept above both editors so that a changed height survives entering and leaving a revision. The
  // section also receives it as a CSS variable, at first 148px.
  const [height, setHeight] = useState(148)
  const composer = { height, onHeightChange: setHeight }
  return (
    <div className={`agent-workspace-panels ${hiddenSide ? `hide-${hiddenSide}` : ''}`}>
      {!revising && <ViewTabs />}
      <section
        className={`agent-main ${revising ? 'has-revision-annotation' : ''}`}
        style={{ '--agent-composer-height': `${height}px` } as CSSProperties}
      >
        {revising ? (
          <RevisionEditor composer={composer} />
        ) : (
          <>
            <ConversationHeader />
            <Conversation key={projectId} />
            <WorkspaceComposer {...composer} />
          </>
        )}
      </section>
      {/* Unmounted during a revision, so that it does not reset the width. */}
      {!revising && <PaneResizer hiddenSide={hiddenSide} onHiddenSideChange={hide} />}
      <ArtworkPane />
    </div>
  )
}

import { type CSSProperties, useState } from 'react'
import { PaneResizer } from '../artwork/pane-resizer'
import { useWorkspace } from '../controller/use-workspace'
import { ArtworkPane } from './artwork-pane'
import { useArtworkView } from './artwork-view'
import { Conversation } from './conversation'
import { ConversationHeader } from './conversation-header'
import { RevisionEditor } from './revision-editor'
import { ViewTabs } from './view-tabs'
import { WorkspaceComposer } from './workspace-composer'
import './workspace-panels.css'

/** Conversation and artwork side by side; an image under revision takes the conversation's place. */
export function WorkspacePanels({ revising }: { revising: boolean }) {
  const { hiddenSide, hide } = useArtworkView()
  const projectId = useWorkspace((state) => state.projectId)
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
      <PaneResizer hiddenSide={hiddenSide} onHiddenSideChange={hide} />
      <ArtworkPane />
    </div>
  )
}

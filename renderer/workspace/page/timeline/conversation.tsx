/*
 * Lays out the scrolling conversation from greeting to workflow rows and keeps it at the newest
 * content. The rows read their own state; this component just gathers the values that can alter
 * their height and hands them to useStickToBottom. That hook works on the scroller element through
 * the ref, receives its scroll events and tells when to offer the button that jumps to the bottom.
 */
import { ArrowDown } from 'lucide-react'
import { useMemo, useRef } from 'react'
import { Button } from '../../../ui/button'
import { isBusy } from '../../controller/selectors/activity'
import { jobErrorText, lacksCredits } from '../../controller/selectors/job'
import { localConversation } from '../../controller/selectors/project'
import type { WorkspaceState } from '../../controller/state/workspace-state'
import { useWorkspace } from '../../controller/use-workspace'
import { useArtworkView } from '../artwork/artwork-view'
import './conversation.css'
import { ConversationTimeline } from './conversation-timeline'
import { Greeting } from './greeting'
import { PendingRows } from './pending-rows'
import { RoutingRow } from './routing-row'
import { useStickToBottom } from './use-stick-to-bottom'
import { WorkflowRows } from './workflow-rows'

export function Conversation() {
  // The hook and the scrolling div must share this ref; the outer div does not scroll and holds
  // the button outside the flow.
  const scroller = useRef<HTMLDivElement>(null)
  const state = useWorkspace(conversationContent)
  // An unavailable image changes the height too: its placeholder is taller than a thumbnail.
  const { unavailableUrls } = useArtworkView()
  // The array keeps its identity until one of its two parts changes, so a render for another
  // reason does not look like new content to the hook.
  const content = useMemo(() => [state, unavailableUrls], [state, unavailableUrls])
  const { hasNewContent, jumpToBottom, onScroll } = useStickToBottom(scroller, content)
  return (
    <div className="agent-conversation">
      <div ref={scroller} className="chat-flow agent-chat-flow" onScroll={onScroll}>
        <div className="agent-rows">
          <Greeting />
          <ConversationTimeline />
          <RoutingRow />
          <PendingRows />
          <WorkflowRows />
        </div>
      </div>
      {hasNewContent && (
        <Button className="agent-new-message-button" icon={ArrowDown} onClick={jumpToBottom}>
          跳转到最新消息
        </Button>
      )}
    </div>
  )
}

/** The state that changes the conversation's height; typing is not part of it. */
function conversationContent(state: WorkspaceState): readonly unknown[] {
  // A row that starts to depend on further state needs that state in this list, or its growth
  // would not count as new content.
  const { project } = state.runtime
  const { pendingMessage, waitingMessage, runtimeMessages, regenerationMarker, routing } =
    localConversation(state)
  // Listing single fields leaves out what does not matter here. From routing just the evaluation
  // is taken, so editing its extra text does not count as new content, and composerText is missing
  // for the same reason.
  return [
    project?.status,
    project?.messages,
    project?.directions,
    project?.variants,
    state.projectAssets,
    state.localImages,
    state.localJobs,
    pendingMessage,
    waitingMessage,
    runtimeMessages,
    regenerationMarker,
    routing.evaluation,
    lacksCredits(state),
    jobErrorText(state),
    state.runtime.failed,
    isBusy(state),
  ]
}

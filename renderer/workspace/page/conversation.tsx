/*
 * Lays out the scrolling conversation and a button that leads to its end. `shownContent` picks the
 * state that can add rows, and `useFollowEnd` reacts to a change in it: it scrolls down if the
 * user was near the end, or else reports new content below, which brings up the button. Scrolling
 * or the button sets the following going again.
 */
import { ArrowDown } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '../../ui/button'
import { isBusy } from '../controller/select-activity'
import { jobErrorText, lacksCredits } from '../controller/select-job'
import { localConversation } from '../controller/select-project'
import { useWorkspace } from '../controller/use-workspace'
import type { WorkspaceState } from '../controller/workspace-state'
import './conversation.css'
import { ConversationTimeline } from './conversation-timeline'
import { useFollowEnd } from './follow-end'
import { Greeting } from './greeting'
import { RoutingRow } from './routing-row'
import { SentRows } from './sent-rows'
import { WorkflowRows } from './workflow-rows'

export function Conversation() {
  // The scroll area is drawn unconditionally, which `useFollowEnd` relies on when it uses the
  // element without a null check.
  const scroller = useRef<HTMLDivElement>(null)
  const { newBelow, goToEnd, onScroll } = useFollowEnd(scroller, useWorkspace(shownContent))
  return (
    <div className="agent-conversation">
      <div ref={scroller} className="chat-flow agent-chat-flow" onScroll={onScroll}>
        <div className="agent-rows">
          <Greeting />
          <ConversationTimeline />
          <RoutingRow />
          <SentRows />
          <WorkflowRows />
        </div>
      </div>
      {newBelow && (
        <Button className="agent-new-message-button" icon={ArrowDown} onClick={goToEnd}>
          跳转到最新消息
        </Button>
      )}
    </div>
  )
}

/** What makes the conversation longer; typing does not. */
function shownContent(state: WorkspaceState): readonly unknown[] {
  const { project } = state.runtime
  const { pendingMessage, waitingMessage, runtimeMessages, regenerationMarker, routing } =
    localConversation(state)
  // The values are only compared, not read. State that adds a row must be listed here: the resize
  // observer in `useFollowEnd` watches the scroll area and not the rows in it, so the view would
  // not follow a row that is missing from this list.
  return [
    project?.status,
    project?.messages,
    project?.directions,
    project?.variants,
    state.localImages,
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

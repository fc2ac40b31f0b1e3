/*
 * Confirms a request at once, before its progress is visible elsewhere. The local conversation
 * supplies two sources: a regeneration marker, which yields a request message and possibly a
 * waiting row, and a waiting message for other requests. A workflow row takes the place of either
 * waiting row, so the user sees one report of progress at a time. Start times come from the
 * messages, which lets a row that appears late count from the request.
 */
import { useMemo } from 'react'
import { parseServerTime } from '../../../api/records/parse-server-time'
import { isRequestPending } from '../../controller/selectors/activity'
import { isServerJobActive } from '../../controller/selectors/job'
import { isLocalBusy } from '../../controller/selectors/local-images'
import { localConversation } from '../../controller/selectors/project'
import type { WorkspaceState } from '../../controller/state/workspace-state'
import { useWorkspace } from '../../controller/use-workspace'
import { AgentMessage, type ConversationParticipants } from '../../conversation/agent-message'
import { createLocalMessage } from '../../conversation/create-local-message'
import { AssistantWaitingRow } from './assistant-waiting-row'
import { useConversationParticipants } from './use-conversation-participants'

/** Waiting rows for the request that the user has just sent. */
export function PendingRows() {
  const { regenerationMarker, waitingMessage } = useWorkspace(localConversation)
  // Read once and applied to both waiting rows below, so they disappear together.
  const isWorkflowRowShown = useWorkspace(hasWorkflowRow)
  // While the brief is being submitted this title wins over the waiting message's text; blank text
  // falls back to a general one.
  const submitting = useWorkspace((state) => isRequestPending(state, 'submitBrief'))
  const participants = useConversationParticipants()
  // The marker is shown whatever its status, but only a pending one counts as waiting. It then
  // takes precedence over waitingMessage, which would otherwise add a second row.
  const regenerating = regenerationMarker?.status === 'pending'
  return (
    <>
      {regenerationMarker && (
        <RegenerationRows
          key={regenerationMarker.id}
          {...participants}
          id={regenerationMarker.id}
          waiting={regenerating && !isWorkflowRowShown}
        />
      )}
      {waitingMessage && !regenerating && !isWorkflowRowShown && (
        <AssistantWaitingRow
          key={waitingMessage.id}
          title={submitting ? '正在提交需求' : waitingMessage.content_text || '正在处理中'}
          startedAt={parseServerTime(waitingMessage.created_at)}
        />
      )}
    </>
  )
}

/** Whether `WorkflowRows` already shows the progress or a lost connection. */
function hasWorkflowRow(state: WorkspaceState): boolean {
  // Has to match the conditions under which WorkflowRows shows something: if it is too narrow, two
  // rows report the same work, and if too wide, none does.
  return isServerJobActive(state) || isLocalBusy(state) || state.runtime.failed
}

interface RegenerationRowsProps extends ConversationParticipants {
  id: string
  /**
   * Already takes the workflow rows into account; the request itself does not depend on it.
   */
  waiting: boolean
}

function RegenerationRows({ id, waiting, ...participants }: RegenerationRowsProps) {
  // One message per marker id: its created_at feeds the waiting row, so the start time must not
  // change between renders. A new marker brings a new id and with it a new message.
  const request = useMemo(
    () => createLocalMessage(id, 'user', 'prompt_regeneration_request', '重新生成图片'),
    [id],
  )
  return (
    <>
      <AgentMessage {...participants} message={request} />
      {waiting && (
        <AssistantWaitingRow title="正在生成图片" startedAt={parseServerTime(request.created_at)} />
      )}
    </>
  )
}

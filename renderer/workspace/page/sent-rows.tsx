/*
 * Bridges the time between a user's request and the first sign of work from elsewhere in the
 * conversation. A regeneration marker yields a request message made on the client, with a waiting
 * row below it while the marker is pending. Other requests get a waiting row from the waiting
 * message. Both kinds of waiting row give way as soon as showsWork holds, so that progress is not
 * reported twice.
 */
import { useMemo } from 'react'
import { parseServerTime } from '../../api/records/parse-server-time'
import { isUnderWay } from '../controller/select-activity'
import { isServerJobActive } from '../controller/select-job'
import { isLocalBusy } from '../controller/select-local-images'
import { localConversation } from '../controller/select-project'
import { useWorkspace } from '../controller/use-workspace'
import type { WorkspaceState } from '../controller/workspace-state'
import { AgentMessage, type ConversationPeople } from '../conversation/agent-message'
import { createLocalMessage } from '../conversation/create-local-message'
import { WaitingRow } from '../conversation/waiting-row'
import { ShownDesignerAvatar } from './shown-designer-avatar'
import { useConversationPeople } from './use-conversation-people'

/** That what the user has just asked for is being worked on. */
export function SentRows() {
  const { regenerationMarker, waitingMessage } = useWorkspace(localConversation)
  const workShows = useWorkspace(showsWork)
  const submitting = useWorkspace((state) => isUnderWay(state, 'submitBrief'))
  const people = useConversationPeople()
  // A pending marker also suppresses the general waiting row: with both a marker and a waiting
  // message present, just the regeneration's row appears. Once the marker has another status, its
  // request stays and the general row may show again.
  const regenerating = regenerationMarker?.status === 'pending'
  return (
    <>
      {regenerationMarker && (
        <RegenerationRows
          key={regenerationMarker.id}
          {...people}
          id={regenerationMarker.id}
          waiting={regenerating && !workShows}
        />
      )}
      {waitingMessage && !regenerating && !workShows && (
        <WaitingRow
          key={waitingMessage.id}
          avatar={<ShownDesignerAvatar />}
          title={submitting ? '正在提交需求' : waitingMessage.content_text || '正在处理中'}
          startedAt={parseServerTime(waitingMessage.created_at)}
        />
      )}
    </>
  )
}

/** Rows further down tell how the work goes, or that nobody knows. */
function showsWork(state: WorkspaceState): boolean {
  // A failed runtime counts too, since a running wait would suggest progress that cannot be
  // confirmed.
  return isServerJobActive(state) || isLocalBusy(state) || state.runtime.failed
}

interface RegenerationRowsProps extends ConversationPeople {
  id: string
  /**
   * Affects just the waiting row; the request message is shown either way.
   */
  waiting: boolean
}

function RegenerationRows({ id, waiting, ...people }: RegenerationRowsProps) {
  // Memoized by id because the message's created_at is also the start time of the wait. A message
  // rebuilt on each render could carry a new time and would hand AgentMessage a new object.
  const request = useMemo(
    () => createLocalMessage(id, 'user', 'prompt_regeneration_request', '重新生成图片'),
    [id],
  )
  return (
    <>
      <AgentMessage {...people} message={request} />
      {waiting && (
        <WaitingRow
          avatar={<ShownDesignerAvatar />}
          title="正在生成图片"
          startedAt={parseServerTime(request.created_at)}
        />
      )}
    </>
  )
}

/*
 * Turns the workspace state into the ordered rows of the conversation. Variants, local images and
 * local jobs are first combined into image groups; these are then merged with messages, runtime
 * messages, the direction and the pending message into timeline entries. TimelineRow picks a
 * component by the entry's kind. Both building steps are memoized, and the asset lists are cached
 * per message, so that an unrelated change of state does not rebuild them.
 */
import { useMemo } from 'react'
import type { ConversationMessage } from '../../../api/records/conversation-message'
import type { ProjectAsset } from '../../../api/records/project-asset'
import { visibleMessages } from '../../controller/selectors/messages'
import { localConversation } from '../../controller/selectors/project'
import { useWorkspace } from '../../controller/use-workspace'
import { AgentMessage, type ConversationParticipants } from '../../conversation/agent-message'
import { buildImageGroups } from '../../delivery/build-image-groups'
import { buildConversationTimeline, type TimelineEntry } from './build-conversation-timeline'
import { DeliveryRow } from './delivery-row'
import { DirectionsBubble } from './directions-bubble'
import { LocalJobRow } from './local-job-row'
import { QuestionsRow } from './questions-row'
import { useConversationParticipants } from './use-conversation-participants'

/** The project's history in chronological order. */
export function ConversationTimeline() {
  const participants = useConversationParticipants()
  const getAssets = useMessageAssets()
  // The entry's key identifies the row, so a row keeps its React state when others are inserted
  // before it.
  return useTimeline().map((entry) => (
    <TimelineRow key={entry.key} {...participants} entry={entry} getAssets={getAssets} />
  ))
}

interface TimelineRowProps extends ConversationParticipants {
  entry: TimelineEntry
  getAssets: (message: ConversationMessage) => readonly ProjectAsset[]
}

function TimelineRow({ entry, getAssets, ...participants }: TimelineRowProps) {
  // The cases cover the whole TimelineEntry union. A new kind needs a case here, or its entries
  // would render nothing.
  switch (entry.kind) {
    case 'conversation': {
      const { message } = entry
      // Both components take the same props, so the choice depends on the message type alone.
      const Row = message.message_type === 'clarification_questions' ? QuestionsRow : AgentMessage
      return <Row {...participants} message={message} assets={getAssets(message)} />
    }
    case 'runtime-message':
      // The spread supplies the message and its assets; a runtime message carries its own assets
      // and does not go through getAssets.
      return <AgentMessage {...participants} {...entry.entry} />
    case 'direction':
      return <DirectionsBubble />
    case 'image':
      // The check narrows the group's type: a local job is spread into the row's props, while a
      // delivery is passed on whole.
      if (entry.group.kind === 'local-job') return <LocalJobRow {...entry.group} />
      return <DeliveryRow {...participants} group={entry.group} />
  }
}

function useTimeline(): TimelineEntry[] {
  const messages = useWorkspace(visibleMessages)
  const { runtimeMessages, pendingMessage } = useWorkspace(localConversation)
  const project = useWorkspace((state) => state.runtime.project)
  const localImages = useWorkspace((state) => state.localImages)
  const localJobs = useWorkspace((state) => state.localJobs)
  const apiBaseUrl = useWorkspace((state) => state.apiBaseUrl)
  const clockOffset = useWorkspace((state) => state.clockOffset)
  const variants = project?.variants
  // The first direction alone decides the place and key of the one direction entry.
  // DirectionsBubble then reads all directions from the state itself.
  const direction = project?.directions?.[0]

  // The empty default for variants is inside the callback on purpose: as a dependency, a new array
  // on each render would defeat the memo.
  const groups = useMemo(
    () =>
      buildImageGroups({
        variants: variants ?? [],
        localImages,
        localJobs,
        apiBaseUrl,
        clockOffset,
      }),
    [variants, localImages, localJobs, apiBaseUrl, clockOffset],
  )
  // Depends on the memoized groups, so typing in the composer, for instance, does not sort the
  // timeline again.
  return useMemo(
    () =>
      buildConversationTimeline({
        messages,
        runtimeMessages,
        direction,
        imageGroups: groups,
        pending: pendingMessage,
        clockOffset,
      }),
    [messages, runtimeMessages, direction, groups, pendingMessage, clockOffset],
  )
}

/**
 * Shared by all messages without assets, so that they too receive the same reference on each
 * render.
 */
const NO_ASSETS: readonly ProjectAsset[] = []

/** Returns a stable array per message, so that its memoized row does not re-render. */
function useMessageAssets(): (message: ConversationMessage) => readonly ProjectAsset[] {
  const assets = useWorkspace((state) => state.projectAssets)
  // A change of the project's assets creates a new function and a new cache, which drops lists
  // built from the old assets. The WeakMap holds its messages weakly, so cached lists do not keep
  // replaced messages in memory.
  return useMemo(() => {
    const lists = new WeakMap<ConversationMessage, readonly ProjectAsset[]>()
    return (message) => {
      if (!message.asset_ids?.length) return NO_ASSETS
      const cached = lists.get(message)
      if (cached) return cached
      // Keeps the order of asset_ids and drops ids that are not found: ids a, b, c with b unknown
      // give the assets a and c. A shortened or empty list is cached as well, until the assets
      // change.
      const list = message.asset_ids.flatMap((id) => assets.find((asset) => asset.id === id) ?? [])
      lists.set(message, list)
      return list
    }
  }, [assets])
}

/*
 * Draws the project's history as a list of rows, each chosen by the kind of its timeline entry.
 * Store data is first grouped into images, then merged with messages and the direction into
 * entries, and each entry is handed to its row. Both steps are memoised, and so are the asset
 * lists of messages, so unchanged data keeps its identity between renders. The people shown in the
 * rows are fetched once and passed down to those that need them.
 */
import { useMemo } from 'react'
import type { ConversationMessage } from '../../api/records/conversation-message'
import type { ProjectAsset } from '../../api/records/project-asset'
import { visibleMessages } from '../controller/select-conversation'
import { localConversation } from '../controller/select-project'
import { useWorkspace } from '../controller/use-workspace'
import { AgentMessage, type ConversationPeople } from '../conversation/agent-message'
import { buildImageGroups } from '../delivery/build-image-groups'
import { buildConversationTimeline, type TimelineEntry } from './build-conversation-timeline'
import { DeliveryRow } from './delivery-row'
import { DirectionsRow } from './directions-row'
import { LocalJobRow } from './local-job-row'
import { QuestionsRow } from './questions-row'
import { useConversationPeople } from './use-conversation-people'

/** Everything that has happened in the project, in its order. */
export function ConversationTimeline() {
  // Hooks run once here for the whole list, so the rows do not each have to look up the people or
  // build their own asset cache.
  const people = useConversationPeople()
  const assetsOf = useMessageAssets()
  return useTimeline().map((entry) => (
    <TimelineRow key={entry.key} {...people} entry={entry} assetsOf={assetsOf} />
  ))
}

interface TimelineRowProps extends ConversationPeople {
  entry: TimelineEntry
  assetsOf: (message: ConversationMessage) => readonly ProjectAsset[]
}

function TimelineRow({ entry, assetsOf, ...people }: TimelineRowProps) {
  switch (entry.kind) {
    case 'conversation': {
      const { message } = entry
      // Both components take the same props, so only the type of the message decides which one
      // draws it.
      const Row = message.message_type === 'clarification_questions' ? QuestionsRow : AgentMessage
      return <Row {...people} message={message} assets={assetsOf(message)} />
    }
    case 'runtime-message':
      return <AgentMessage {...people} {...entry.entry} />
    case 'direction':
      // Takes nothing from the entry, which only marks the place in time; the row reads the
      // directions from the store itself.
      return <DirectionsRow />
    case 'image':
      // A local job has its own card with actions. After this return, the group's type is narrowed
      // to a delivery.
      if (entry.group.kind === 'local-job') return <LocalJobRow job={entry.group.job} />
      return <DeliveryRow {...people} group={entry.group} />
  }
}

function useTimeline(): TimelineEntry[] {
  const messages = useWorkspace(visibleMessages)
  const { runtimeMessages, pendingMessage } = useWorkspace(localConversation)
  const project = useWorkspace((state) => state.runtime.project)
  const localImages = useWorkspace((state) => state.localImages)
  const localJobs = useWorkspace((state) => state.localJobs)
  const apiBaseUrl = useWorkspace((state) => state.apiBaseUrl)
  const variants = project?.variants
  // The first direction alone dates the row, although `DirectionsRow` draws all of them. A project
  // without directions gives undefined, and then there is no such row.
  const direction = project?.directions?.[0]

  // Kept apart from the timeline below, so that a new message does not rebuild the image groups.
  const groups = useMemo(
    () => buildImageGroups({ variants: variants ?? [], localImages, localJobs, apiBaseUrl }),
    [variants, localImages, localJobs, apiBaseUrl],
  )
  return useMemo(
    () => buildConversationTimeline(messages, runtimeMessages, direction, groups, pendingMessage),
    [messages, runtimeMessages, direction, groups, pendingMessage],
  )
}

/**
 * One shared array, because a new empty one on each call would look like a changed prop.
 */
const NO_ASSETS: readonly ProjectAsset[] = []

/** Gives the same list for a message every time, so that its row needs no new drawing. */
function useMessageAssets(): (message: ConversationMessage) => readonly ProjectAsset[] {
  const assets = useWorkspace((state) => state.projectAssets)
  // The cache lives as long as the asset list: new assets bring a new function and an empty cache,
  // so no row keeps outdated assets. Messages are held weakly and by identity, so a replaced
  // message object is looked up afresh.
  return useMemo(() => {
    const lists = new WeakMap<ConversationMessage, readonly ProjectAsset[]>()
    return (message) => {
      if (!message.asset_ids?.length) return NO_ASSETS
      const known = lists.get(message)
      if (known) return known
      // Keeps the order of the message's ids and drops those without an asset: ids a, b and c with
      // only c and a loaded give a and c.
      const list = message.asset_ids.flatMap((id) => assets.find((asset) => asset.id === id) ?? [])
      lists.set(message, list)
      return list
    }
  }, [assets])
}

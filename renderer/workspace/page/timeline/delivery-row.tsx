/*
 * Renders one group of delivered images as a card in the designer's bubble. The group comes from
 * the timeline, the directions from the project, and the selection from the artwork view. Choosing
 * an image or finding it unavailable is reported to that same view, so the card and the other
 * users of the view share one selection and one record of unavailable URLs.
 */
import type { DesignDirection } from '../../../api/records/design-direction'
import { useWorkspace } from '../../controller/use-workspace'
import { AgentMessage, type ConversationParticipants } from '../../conversation/agent-message'
import { createLocalMessage } from '../../conversation/create-local-message'
import { DesignerRow } from '../../conversation/designer-row'
import { AgentDeliveryCard } from '../../delivery/agent-delivery-card'
import type { DeliveryGroup } from '../../delivery/image-group'
import { useArtworkView } from '../artwork/artwork-view'
import { CurrentDesignerAvatar } from './current-designer-avatar'

/**
 * One shared list, so that a project without directions yields the same reference on each read.
 */
const NO_DIRECTIONS: readonly DesignDirection[] = []

interface DeliveryRowProps extends ConversationParticipants {
  /**
   * Carries the request as well, when the group has one to show.
   */
  group: DeliveryGroup
}

/** One delivery, preceded by the user's request if no message records it. */
export function DeliveryRow({ group, ...participants }: DeliveryRowProps) {
  const directions = useWorkspace((state) => state.runtime.project?.directions ?? NO_DIRECTIONS)
  const { selected, unavailableUrls, selectArtwork, markUnavailable } = useArtworkView()
  // The request becomes a user message made on the client. Its id is derived from the group's, so
  // a group with id g1 yields g1-request, which stays the same between renders and differs from
  // the group's own id.
  const { request } = group
  return (
    <>
      {request && (
        <AgentMessage
          {...participants}
          message={createLocalMessage(`${group.id}-request`, 'user', request.type, request.text)}
        />
      )}
      <DesignerRow
        avatar={<CurrentDesignerAvatar />}
        className="final-message"
        variant="sections"
        bubbleClassName="delivery-bubble"
      >
        <AgentDeliveryCard
          group={group}
          directions={directions}
          selectedId={selected?.id}
          unavailableUrls={unavailableUrls}
          onPreview={selectArtwork}
          onUnavailable={markUnavailable}
        />
      </DesignerRow>
    </>
  )
}

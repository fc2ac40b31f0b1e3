/*
 * Shows one group of images as a designer's message, with the user's request above it if the group
 * carries one. The selection and the list of unavailable images come from the shared artwork view,
 * so a click on a card changes what the artwork pane shows, and the pane's selection is marked on
 * the card. The component itself keeps no state.
 */
import type { DesignDirection } from '../../api/records/design-direction'
import { useWorkspace } from '../controller/use-workspace'
import { AgentMessage, type ConversationPeople } from '../conversation/agent-message'
import { createLocalMessage } from '../conversation/create-local-message'
import { DesignerRow } from '../conversation/designer-row'
import { AgentDeliveryCard } from '../delivery/agent-delivery-card'
import type { DeliveryGroup } from '../delivery/image-group'
import { useArtworkView } from './artwork-view'
import { ShownDesignerAvatar } from './shown-designer-avatar'

/**
 * The selector needs the same fallback each time; a new array would count as a change in the
 * store's data.
 */
const NO_DIRECTIONS: readonly DesignDirection[] = []

interface DeliveryRowProps extends ConversationPeople {
  group: DeliveryGroup
}

/** Images that were made together, after the request for them where no message holds it. */
export function DeliveryRow({ group, ...people }: DeliveryRowProps) {
  const directions = useWorkspace((state) => state.runtime.project?.directions ?? NO_DIRECTIONS)
  const { selected, unavailableUrls, select, markUnavailable } = useArtworkView()
  // The request becomes a local message with an id derived from the group: a group `g1` gives
  // `g1-request`, which stays the same from one render to the next.
  const { request } = group
  return (
    <>
      {request && (
        <AgentMessage
          {...people}
          message={createLocalMessage(`${group.id}-request`, 'user', request.type, request.text)}
        />
      )}
      <DesignerRow
        avatar={<ShownDesignerAvatar />}
        className="final-message"
        look="sections"
        bubbleClassName="delivery-bubble"
      >
        <AgentDeliveryCard
          group={group}
          directions={directions}
          selectedId={selected?.id}
          unavailableUrls={unavailableUrls}
          onPreview={select}
          onUnavailable={markUnavailable}
        />
      </DesignerRow>
    </>
  )
}

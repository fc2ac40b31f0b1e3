/*
 * Turns a conversation message into a row of the chat. The component first prepares the shared
 * pieces (avatar, paragraph, attachments, card wrapper), then tests the message in a fixed order
 * and returns at the first match: the types in the switch, the payload's direct-generation mark,
 * local delivery, questions, the user as sender, and last a plain speech row. A later test sees
 * just what the earlier ones let through, so their order decides which look a message gets.
 */
import { memo, type ReactNode } from 'react'
import type { CurrentUser } from '../../api/queries/current-user'
import type { ConversationMessage } from '../../api/records/conversation-message'
import type { Designer } from '../../api/records/designer'
import { parseServerTime } from '../../api/records/parse-server-time'
import type { ProjectAsset } from '../../api/records/project-asset'
import { DesignerAvatar } from '../../images/designer-avatar'
import { ConversationUserAvatar } from '../../images/user-avatar'
import { BreakableText } from '../../ui/breakable-text'
import {
  ClarificationMessage,
  type ClarificationMessageProps,
} from './clarification/clarification-message'
import { DesignerRow } from './designer-row'
import { DirectGenerationSummary } from './direct-generation-summary'
import { LocalDeliveryNotice } from './local-delivery-notice'
import { MessageAssetPreviews } from './message-asset-previews'
import { ModelErrorMessage } from './model-error-message'
import { WaitingRow } from './progress/waiting-row'
import { StateCard } from './state-card'

/** The conversation's participants; `apiBaseUrl` resolves their avatar URLs. */
export interface ConversationParticipants {
  designer: Designer | undefined
  user: CurrentUser | null | undefined
  apiBaseUrl: string
}

/**
 * The question props are optional here because a single message type uses them; `message` is left
 * out of the `Partial` so that it stays required.
 */
export interface AgentMessageProps
  extends ConversationParticipants,
    Partial<Omit<ClarificationMessageProps, 'message'>> {
  message: ConversationMessage
  /** The message's attachments that have loaded. */
  assets?: readonly ProjectAsset[]
}

/**
 * One shared array, so that a message without loaded assets passes the same reference at each
 * render; a literal `[]` as the default would be a new prop value each time.
 */
const NO_ASSETS: readonly ProjectAsset[] = []

/** Renders one message according to its type. */
export const AgentMessage = memo(function AgentMessage(props: AgentMessageProps) {
  const { message, designer, user, apiBaseUrl, assets = NO_ASSETS } = props
  const { content_text: text, asset_ids: assetIds, payload_json: payload } = message
  const avatar = <DesignerAvatar designer={designer} apiBaseUrl={apiBaseUrl} />
  // An empty text leaves an empty string here, which React renders as nothing, so no blank
  // paragraph takes up space.
  const paragraph = text && (
    <p>
      <BreakableText text={text} />
    </p>
  )
  // The note shows while fewer assets have loaded than the message names. With 3 ids and 2 loaded
  // assets it says 3, the total and not the number still missing; with 3 of 3 it is gone.
  const attachments = (
    <>
      <MessageAssetPreviews assets={assets} apiBaseUrl={apiBaseUrl} />
      {assetIds && assetIds.length > assets.length && (
        <p className="agent-card-note">已附加 {assetIds.length} 个素材</p>
      )}
    </>
  )
  const card = (content: ReactNode) => (
    <DesignerRow avatar={avatar}>
      {content}
      {attachments}
    </DesignerRow>
  )

  switch (message.message_type) {
    case 'designer_waiting':
      return (
        <WaitingRow
          avatar={avatar}
          title={text || '正在思考'}
          startedAt={parseServerTime(message.created_at)}
        />
      )
    case 'designer_image_asset_required':
      return (
        <StateCard avatar={avatar} title="图片素材必需">
          {paragraph}
          {attachments}
        </StateCard>
      )
    case 'designer_error':
    case 'workflow_error':
      return (
        <StateCard avatar={avatar} isError title="暂时未能完成">
          {text && <ModelErrorMessage message={text} />}
          {attachments}
        </StateCard>
      )
  }
  // This mark sits in the payload, so it wins over the type and sender tests below, but not over
  // the types that the switch has already returned.
  if (payload?.prompt_readiness?.direct_generation) {
    const manual = payload.prompt_readiness.manual_direct_generation === true
    return card(<DirectGenerationSummary manual={manual} content={text} />)
  }
  if (message.message_type === 'desktop_local_generation_complete') {
    // A missing count becomes 1, and 0 is raised to 1, so the notice never speaks of no pictures.
    // `synced` depends on the message naming an asset id, whether or not that asset has loaded.
    const count = Math.max(1, payload?.local_image_count ?? 1)
    return card(<LocalDeliveryNotice count={count} synced={Boolean(assetIds?.length)} />)
  }
  if (message.message_type === 'clarification_questions') {
    // `onSelectOption` gets no default because its absence carries meaning: it marks the questions
    // as past, here for the row's variant and again inside ClarificationMessage.
    const { answerText = '', onSelectOption, onSkip, skipping = false } = props
    return (
      <DesignerRow
        avatar={avatar}
        variant={onSelectOption ? 'card' : 'speech'}
        bubbleClassName="question-panel"
      >
        <ClarificationMessage {...{ message, answerText, onSelectOption, onSkip, skipping }} />
        {attachments}
      </DesignerRow>
    )
  }
  if (message.sender_type === 'user') {
    return (
      <div className="agent-message-row user-row">
        <div className="agent-bubble user-bubble">
          {paragraph}
          {attachments}
        </div>
        <ConversationUserAvatar user={user} apiBaseUrl={apiBaseUrl} />
      </div>
    )
  }
  // Fallback for the remaining messages, so a type that no test above knows still shows its text
  // and attachments.
  return (
    <DesignerRow avatar={avatar} variant="speech">
      {paragraph}
      {attachments}
    </DesignerRow>
  )
})

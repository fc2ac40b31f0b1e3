import type { LocalImageJob } from '../../../contract/local-images'
import type { DeliveredImage } from './delivered-image'

/** An image entry of the conversation timeline. */
export type ImageGroup = DeliveryGroup | LocalJobGroup

/** Images generated together, shown as one delivery card. */
export interface DeliveryGroup {
  readonly kind: 'delivery'
  readonly id: string
  /** The creation time in milliseconds since the epoch; 0 if unknown. */
  readonly createdAt: number
  readonly images: readonly DeliveredImage[]
  /** The card's subtitle, such as the revision round. */
  readonly context?: string
  /** Saved on this machine only. */
  readonly local: boolean
  /** The user's request, if no service message records it. */
  readonly request?: ImageRequestText
}

interface ImageRequestText {
  readonly type: 'prompt_regeneration_request' | 'revision_request'
  readonly text: string
}

/** A local job that has not fully succeeded. */
interface LocalJobGroup {
  readonly kind: 'local-job'
  readonly id: string
  readonly createdAt: number
  readonly job: LocalImageJob
  /** The same image has been revised or regenerated since, by this or another model. */
  readonly isRepeated: boolean
}

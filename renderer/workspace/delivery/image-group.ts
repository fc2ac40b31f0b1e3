import type { LocalImageJob } from '../../../contract/local-images'
import type { DeliveredImage } from './delivered-image'

/** What the conversation shows of a project's images at one moment. */
export type ImageGroup = DeliveryGroup | LocalJobGroup

/** Images that were made together; one delivery card. */
export interface DeliveryGroup {
  readonly kind: 'delivery'
  readonly id: string
  /** Milliseconds; 0 when unknown. */
  readonly createdAt: number
  readonly images: readonly DeliveredImage[]
  /** Why these images were made, for all but the first ones. */
  readonly context?: string
  /** Saved on this machine only. */
  readonly local: boolean
  /** What the user asked for, where no message of the service tells it. */
  readonly request?: ImageRequestText
}

interface ImageRequestText {
  readonly type: 'prompt_regeneration_request' | 'revision_request'
  readonly text: string
}

/** A job of this machine that has not fully succeeded. */
interface LocalJobGroup {
  readonly kind: 'local-job'
  readonly id: string
  readonly createdAt: number
  readonly job: LocalImageJob
}

import type { DesignDirection } from '../../api/records/design-direction'
import type { GenerationMode, ImagePlan } from '../../api/records/image-plan'
import type { DirectionStage } from './direction-stage'

/** The prompts that the user is changing, and what can be done with them. */
export interface PromptEditing {
  /** By prompt key. */
  readonly drafts: Readonly<Record<string, string>>
  readonly saving: boolean
  /** Plans that are open for another try after the delivery. */
  readonly editableKeys: Readonly<Record<string, true>>
  readonly regeneratingKey: string | undefined
  /** The position counts from 1. */
  change(directionId: string, plan: ImagePlan, position: number, text: string): void
  save(direction: DesignDirection): void
  beginRegeneration(promptKey: string): void
  regenerate(request: PlanPromptRequest): void
}

/** Another try of one delivered image with a changed prompt. */
export interface PlanPromptRequest {
  readonly directionId: string
  readonly planIndex: number
  readonly promptKey: string
  readonly imagePrompt: string
  readonly generationMode: GenerationMode
}

/** One direction with all that decides what can be done with it. */
export interface DirectionView {
  readonly direction: DesignDirection
  readonly stage: DirectionStage
  /** The one that the images are made from. */
  readonly selected: boolean
  /** Work on the project is under way, so nothing here can change. */
  readonly readOnly: boolean
  /** A short request is under way. */
  readonly disabled: boolean
  /** Some prompt is changed and not saved. */
  readonly dirty: boolean
  readonly prompts: PromptEditing
}

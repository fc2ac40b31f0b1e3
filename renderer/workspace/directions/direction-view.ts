import type { DesignDirection } from '../../api/records/design-direction'
import type { GenerationMode, ImagePlan } from '../../api/records/image-plan'
import type { DirectionStage } from './direction-stage'

/** The prompt drafts and the actions on them. */
export interface PromptEditing {
  /** The draft texts, by prompt key. */
  readonly drafts: Readonly<Record<string, string>>
  readonly saving: boolean
  /** Delivered plans whose prompts are unlocked for regeneration. */
  readonly editableKeys: Readonly<Record<string, true>>
  readonly regeneratingKey: string | undefined
  /** `position` is 1-based. */
  change(directionId: string, plan: ImagePlan, position: number, text: string): void
  save(direction: DesignDirection): void
  beginRegeneration(promptKey: string): void
  regenerate(request: PlanPromptRequest): void
}

/** A request to regenerate one delivered image from an edited prompt. */
export interface PlanPromptRequest {
  readonly directionId: string
  readonly planIndex: number
  readonly promptKey: string
  readonly imagePrompt: string
  readonly generationMode: GenerationMode
}

/** A direction with the state that decides which actions are available. */
export interface DirectionView {
  readonly direction: DesignDirection
  readonly stage: DirectionStage
  /** The direction that the images are generated from. */
  readonly selected: boolean
  /** A long-running job is active, so nothing can be edited. */
  readonly readOnly: boolean
  /** A short request is pending. */
  readonly disabled: boolean
  /** A prompt has unsaved edits. */
  readonly dirty: boolean
  readonly prompts: PromptEditing
}

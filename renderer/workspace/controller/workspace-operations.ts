import type { ImageResolutionTier } from '../../../contract/image-sizes'
import type { LocalGeneration } from '../../../contract/local-images'
import type { DesignDirection } from '../../api/records/design-direction'
import type { DesignerRecommendation } from '../../api/records/designer-routing'
import type { ImagePlan } from '../../api/records/image-plan'
import type { ImageAspectRatio } from '../../api/records/image-spec'
import type { ImageVariant } from '../../api/records/image-variant'
import type { AnnotationDraft, AnnotationSubmission } from '../annotations/image-annotation'
import type { ModelChoice } from '../composer/model-choice'
import type { LocalJobAction } from '../delivery/local-job-summary'
import type { PlanPromptRequest } from '../directions/direction-view'

/** What the user can do in the workspace. None of them fails: failures show on the page. */
export interface WorkspaceOperations {
  editComposerText(text: string): void
  /** Sends a brief, a message, an answer or a revision, whichever the page stands at. */
  sendComposer(submission?: AnnotationSubmission): Promise<void>
  /** The one that rejects: the upload queue names the file that failed. */
  uploadComposerFile(file: File): Promise<void>
  removeComposerAsset(id: string): void
  chooseModel(choice: ModelChoice): void
  closeNotice(): void

  /** Without a recommendation the current designer goes on; "direct" skips the proposal. */
  chooseDesigner(recommendation?: DesignerRecommendation, mode?: 'proposal' | 'direct'): void
  editRoutingExtra(text: string): void
  rerunDesignerRouting(): void
  skipClarification(): void

  refetchRuntime(): void
  cancelWorkflowJob(): void
  retryWorkflowJob(): void

  /** "4K" opens the notice when the chosen model can't make it. */
  changeResolutionTier(tier: ImageResolutionTier): void
  closeUnsupported4kNotice(): void
  changeAspectRatio(ratio: ImageAspectRatio): void
  editImageWidth(text: string): void
  editImageHeight(text: string): void
  /** A size input was left. */
  commitImageSize(): void
  changeImageCount(count: number): void
  commitImageCount(count: number): void
  toggleAutoImageCount(checked: boolean): void

  /** The position counts from 1. */
  editPlanPrompt(directionId: string, plan: ImagePlan, position: number, text: string): void
  savePlanPrompts(direction: DesignDirection): void
  generateImages(directionId?: string): void
  /** Opens a delivered plan for editing; the page moves the focus to its text area. */
  beginPromptRegeneration(promptKey: string): void
  regeneratePlanPrompt(request: PlanPromptRequest): void
  runLocalJobAction(request: { action: LocalJobAction; id: string }): void

  /** The page moves the focus to the composer's input. */
  beginVariantRevision(variant: ImageVariant): void
  beginLocalRevision(generation: LocalGeneration): void
  editRevision(draft: AnnotationDraft): void
  closeRevision(): void

  downloadAllArtworks(): void
  /** The id of a variant or of a picture saved on this machine. */
  saveArtwork(id: string): void
  revealLocalImage(id: string): void
}

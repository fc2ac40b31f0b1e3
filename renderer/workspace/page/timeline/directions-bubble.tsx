/*
 * Draws a card for each direction of the project in one bubble and supplies the state that decides
 * what a card allows. Stage, locks and prompt editing are worked out once here and shared by the
 * cards; selection and unsaved prompts differ per direction. Edits, saves and generation go out
 * through workspace operations and return as changed state. The helpers at the end separate image
 * progress from the two kinds of lock.
 */
import { isBusy, isRequestPending, isSendingBlocked } from '../../controller/selectors/activity'
import {
  canRetryJob,
  isGenerationUncertain,
  isWaitingForDesigner,
  lacksCredits,
  remakesImages,
} from '../../controller/selectors/job'
import {
  canContinueGeneration,
  isLocalBusy,
  localInitialImages,
} from '../../controller/selectors/local-images'
import { localConversation, settledVariants } from '../../controller/selectors/project'
import { promptDirty } from '../../controller/selectors/prompts'
import type { WorkspaceState } from '../../controller/state/workspace-state'
import { useWorkspace, useWorkspaceOperations } from '../../controller/use-workspace'
import { DesignerRow } from '../../conversation/designer-row'
import { DirectionCard } from '../../directions/direction-card'
import { directionStage } from '../../directions/direction-stage'
import type { PromptEditing } from '../../directions/direction-view'
import { projectImageCount } from '../../image-spec/project-image-count'
import { CurrentDesignerAvatar } from './current-designer-avatar'

/** The designer's proposals. */
export function DirectionsBubble() {
  const project = useWorkspace((state) => state.runtime.project)
  // Passed to directionStage with the project, so all cards show the same stage.
  const images = useWorkspace(imageProgress)
  // Two locks on purpose: readOnly follows long work, while disabled follows isBusy and so also
  // covers short requests. Merging them would turn the cards read-only during a brief save.
  const readOnly = useWorkspace(hasLongRunningWork)
  const disabled = useWorkspace(isBusy)
  // Ids instead of directions, since each card just needs to know whether it is among them.
  const dirtyIds = useWorkspace((state) =>
    (state.runtime.project?.directions ?? [])
      .filter((direction) => promptDirty(state, direction))
      .map(({ id }) => id),
  )
  const unconfirmed = useWorkspace(isGenerationUncertain)
  const remakes = useWorkspace(remakesImages)
  // Generating is suggested as the next step only if nothing else comes first: missing credits, a
  // job that can be retried or a generation that can be continued each take precedence.
  const isNextStep = useWorkspace(
    (state) => !lacksCredits(state) && !canRetryJob(state) && !canContinueGeneration(state),
  )
  const prompts = usePromptEditing()
  const { generateImages } = useWorkspaceOperations()
  // Must stay below the hooks, which React expects to run even while there is no project.
  if (!project) return null
  return (
    <DesignerRow avatar={<CurrentDesignerAvatar />} className="direction-message" variant="cards">
      {project.directions?.map((direction) => (
        <DirectionCard
          key={direction.id}
          direction={direction}
          stage={directionStage(project, images)}
          selected={project.selected_direction_id === direction.id}
          readOnly={readOnly}
          disabled={disabled}
          dirty={dirtyIds.includes(direction.id)}
          prompts={prompts}
          unconfirmed={unconfirmed}
          remakesImages={remakes}
          isNextStep={isNextStep}
          onGenerate={generateImages}
        />
      ))}
    </DesignerRow>
  )
}

/**
 * Bundles prompt state and operations into the one object that the cards take. Drafts and keys
 * cover the whole project, so each card receives the same set.
 */
function usePromptEditing(): PromptEditing {
  const operations = useWorkspaceOperations()
  const drafts = useWorkspace((state) => state.promptDrafts)
  const editableKeys = useWorkspace((state) => state.editablePromptKeys)
  const saving = useWorkspace((state) => isRequestPending(state, 'savePlanPrompts'))
  // Names the one prompt being regenerated, whereas saving is a single flag for the project.
  const regeneratingKey = useWorkspace(
    (state) => localConversation(state).promptRegenerationPendingKey,
  )
  return {
    drafts,
    editableKeys,
    saving,
    regeneratingKey,
    change: operations.editPlanPrompt,
    save: operations.savePlanPrompts,
    regenerate: operations.regeneratePlanPrompt,
    beginRegeneration: operations.beginPromptRegeneration,
  }
}

function imageProgress(state: WorkspaceState) {
  const { project } = state.runtime
  const targetCount = projectImageCount(project)
  // The larger count is taken, not the sum: with 3 settled variants, 2 local images and a target
  // of 4 the result is 3, so the images are not complete. A sum of 5 would report them as complete
  // too early.
  const generatedCount = Math.max(settledVariants(state).length, localInitialImages(state).length)
  // Both flags can hold at once, for example when new images are requested after the target was
  // reached.
  return {
    inProgress: isLocalBusy(state) || isRequestPending(state, 'generateImages', 'generateOnServer'),
    complete: generatedCount >= targetCount,
  }
}

/** Like `isBusy`, but only for work that outlasts a short request. */
function hasLongRunningWork(state: WorkspaceState): boolean {
  // A failed runtime locks the cards as well, although no work may be running, because the state
  // shown can no longer be confirmed.
  return (
    state.runtime.failed ||
    isSendingBlocked(state) ||
    isWaitingForDesigner(state) ||
    isLocalBusy(state)
  )
}

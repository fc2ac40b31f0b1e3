/*
 * Draws a card for each direction of the project, with its stage, its editable prompts and the
 * button that generates images. What holds for the whole project, such as progress or being busy,
 * is worked out once from the store and passed to all cards alike; only the selection and unsaved
 * changes differ by card. Edits go through store operations and return as drafts, so the cards and
 * the store do not drift apart.
 */
import { promptDirty } from '../controller/plan-prompts'
import { isBusy, isSendingBlocked, isUnderWay } from '../controller/select-activity'
import { canRetryJob, isWaitingForDesigner, lacksCredits } from '../controller/select-job'
import { isLocalBusy, lastGeneration, localFirstImages } from '../controller/select-local-images'
import { localConversation } from '../controller/select-project'
import { useWorkspace, useWorkspaceOperations } from '../controller/use-workspace'
import type { WorkspaceState } from '../controller/workspace-state'
import { DesignerRow } from '../conversation/designer-row'
import { DirectionCard } from '../directions/direction-card'
import { directionStage } from '../directions/direction-stage'
import type { PromptEditing } from '../directions/direction-view'
import { projectImageCount } from '../image-spec/project-image-count'
import { ShownDesignerAvatar } from './shown-designer-avatar'

/** All proposals of the designer. */
export function DirectionsRow() {
  const project = useWorkspace((state) => state.runtime.project)
  const images = useWorkspace(imageProgress)
  // `readOnly` follows the project's longer work and `disabled` the current activity, so a card
  // can tell one from the other.
  const readOnly = useWorkspace(isProjectAtWork)
  const disabled = useWorkspace(isBusy)
  // The selector returns ids rather than a flag, because one subscription here serves all cards. A
  // project without directions gives an empty list.
  const dirtyIds = useWorkspace((state) =>
    (state.runtime.project?.directions ?? [])
      .filter((direction) => promptDirty(state, direction))
      .map(({ id }) => id),
  )
  // Looks at the last generation alone, so an unknown outcome stops counting once a newer
  // generation follows it. Without any generation this is false.
  const unconfirmed = useWorkspace(
    ({ localJobs }) => lastGeneration(localJobs)?.status === 'outcome_unknown',
  )
  // Generating is not put forward as the next step while credits are lacking or a job can be
  // retried, since those come first.
  const isNextStep = useWorkspace((state) => !lacksCredits(state) && !canRetryJob(state))
  const prompts = usePromptEditing()
  const { generateImages } = useWorkspaceOperations()
  // Stands below the hooks, which must run in the same order on every render, with or without a
  // project.
  if (!project) return null
  return (
    <DesignerRow avatar={<ShownDesignerAvatar />} className="direction-message" look="cards">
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
          isNextStep={isNextStep}
          onGenerate={generateImages}
        />
      ))}
    </DesignerRow>
  )
}

/**
 * Bundles the prompt drafts with the operations on them, so that the cards need no access to the
 * store. Saving is one flag for the whole plan, while regeneration is tracked by the key of a
 * single prompt.
 */
function usePromptEditing(): PromptEditing {
  const operations = useWorkspaceOperations()
  const drafts = useWorkspace((state) => state.promptDrafts)
  const editableKeys = useWorkspace((state) => state.editablePromptKeys)
  const saving = useWorkspace((state) => isUnderWay(state, 'savePlanPrompts'))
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
  const wanted = projectImageCount(project)
  // The larger count is taken, not the sum: 2 variants and 1 local image make 2, which is complete
  // if 2 are wanted but not if 3 are. A missing project counts as 0 variants.
  const made = Math.max(project?.variants?.length ?? 0, localFirstImages(state).length)
  // Local and server generation both count as under way, whichever of the two was started. More
  // images than wanted are complete too.
  return {
    underWay: isLocalBusy(state) || isUnderWay(state, 'generateImages', 'generateOnServer'),
    complete: made >= wanted,
  }
}

/** For longer than a request takes. */
function isProjectAtWork(state: WorkspaceState): boolean {
  // Any one of these is enough. A failed runtime is among them, so the prompts stay read-only then
  // as well.
  return (
    state.runtime.failed ||
    isSendingBlocked(state) ||
    isWaitingForDesigner(state) ||
    isLocalBusy(state)
  )
}

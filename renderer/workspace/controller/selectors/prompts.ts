/*
 * Lines up the prompts stored in a project's directions with the drafts held in the workspace
 * state. Both sides meet through the key of a plan: storedPrompts derives it, the initial drafts
 * are filed under it, and the dirty checks look the draft up by it again.
 */
import type { DesignDirection } from '../../../api/records/design-direction'
import type { Project } from '../../../api/records/project'
import { directionText, planPrompt } from '../../../api/records/read-image-plan'
import { planNumber, promptKey } from '../../directions/prompt-key'
import type { WorkspaceState } from '../state/workspace-state'

interface KeyedPrompt {
  readonly key: string
  readonly number: number
  readonly prompt: string
}

/** The direction's prompts as saved on the service. */
export function storedPrompts(direction: DesignDirection): KeyedPrompt[] {
  const fallback = directionText(direction)
  // Positions are passed on counting from 1, and a direction without plans gives an empty list.
  return (direction.image_plans ?? []).map((plan, index) => ({
    key: promptKey(direction.id, plan, index + 1),
    number: planNumber(plan, index + 1),
    prompt: planPrompt(plan, fallback),
  }))
}

export function initialPromptDrafts(project: Project | undefined): Record<string, string> {
  const prompts = (project?.directions ?? []).flatMap(storedPrompts)
  return Object.fromEntries(prompts.map(({ key, prompt }) => [key, prompt]))
}

/** Whether any of the direction's prompts, or only the plan's, has unsaved edits. */
export function promptDirty(
  { promptDrafts }: WorkspaceState,
  direction: DesignDirection,
  planIndex?: number,
): boolean {
  // A plan without a draft counts as unedited. Outer whitespace is ignored: the draft "a " against
  // the stored "a" is not dirty.
  return storedPrompts(direction)
    .filter(({ number }) => planIndex === undefined || number === planIndex)
    .some(({ key, prompt }) => (promptDrafts[key] ?? prompt).trim() !== prompt.trim())
}

export function hasUnsavedPrompts(state: WorkspaceState, planIndex?: number): boolean {
  return (state.runtime.project?.directions ?? []).some((direction) =>
    promptDirty(state, direction, planIndex),
  )
}

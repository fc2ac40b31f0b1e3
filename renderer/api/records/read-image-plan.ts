import type { DesignDirection } from './design-direction'
import type { ImagePlan } from './image-plan'

const DIRECT_KEYWORD = '直达生成'

export const DIRECT_MODES: readonly string[] = [
  'direct_single',
  'direct_batch',
  'direct_auto_batch',
]

/** A unified plan has one final prompt instead of several fields. */
export function isUnifiedPlan(plan: ImagePlan): boolean {
  return plan.contract_version === 'unified_proposal_v3'
}

/** The plan's own field as trimmed text; `metadata` is not consulted. */
export function trimmedPlanField(plan: ImagePlan | undefined, key: keyof ImagePlan): string {
  const value = plan?.[key]
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
}

/** A direction with a unified plan cannot generate until the project has a manifest. */
export function isUnifiedProposalDirection(direction: DesignDirection): boolean {
  return (direction.image_plans ?? []).some(isUnifiedPlan)
}

/** Whether the direction goes straight to images, without a proposal to confirm. */
export function isDirectDirection(direction: DesignDirection): boolean {
  return (
    DIRECT_MODES.includes(trimmedPlanField(direction.image_plans?.[0], 'generation_mode')) ||
    (direction.keywords ?? []).some((keyword) => keyword.includes(DIRECT_KEYWORD))
  )
}

/** The fallback for a plan without a prompt. */
export function directionText(direction: DesignDirection): string {
  return direction.description || direction.name || ''
}

/** The prompt that is sent to the image model. */
export function planGenerationPrompt(plan: ImagePlan, fallback: string): string {
  if (isUnifiedPlan(plan)) return plan.image_prompt ?? ''
  return (
    trimmedPlanField(plan, 'final_prompt') ||
    trimmedPlanField(plan, 'image_prompt') ||
    trimmedPlanField(plan, 'prompt') ||
    trimmedPlanField(plan, 'description') ||
    trimmedPlanField(plan, 'scene') ||
    fallback.trim()
  )
}

/** The prompt that the user edits. */
export function planPrompt(plan: ImagePlan, fallback: string): string {
  if (isUnifiedPlan(plan)) return plan.image_prompt ?? ''
  return (
    trimmedPlanField(plan, 'image_prompt') ||
    trimmedPlanField(plan, 'prompt') ||
    planGenerationPrompt(plan, fallback)
  )
}

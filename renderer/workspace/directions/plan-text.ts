import type { ImagePlan } from '../../api/records/image-plan'
import { DIRECT_MODES, isUnifiedPlan } from '../../api/records/read-image-plan'

/** The plan's field as text, falling back to its metadata. */
export function planFieldText(plan: ImagePlan, key: keyof ImagePlan): string {
  const value = plan[key] ?? plan.metadata?.[key]
  return typeof value === 'string' || typeof value === 'number' ? String(value) : ''
}

/** The prompt as saved on the service. */
export function storedPlanPrompt(plan: ImagePlan): string {
  if (isUnifiedPlan(plan)) return plan.image_prompt ?? ''
  return planFieldText(plan, 'image_prompt') || planFieldText(plan, 'prompt')
}

export function isDirectGenerationPlan(plan: ImagePlan): boolean {
  return DIRECT_MODES.includes(planFieldText(plan, 'generation_mode'))
}

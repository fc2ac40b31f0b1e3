import type { ImagePlan } from '../../api/records/image-plan'

/** The number that a plan goes by; the position counts from 1. */
export function planNumber(plan: ImagePlan, position: number): number {
  return Number(plan.index ?? position)
}

/** Names the prompt of one image among the prompts of a project. */
export function promptKey(directionId: string, plan: ImagePlan, position: number): string {
  return `${directionId}:${planNumber(plan, position)}`
}

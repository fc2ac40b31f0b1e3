import type { ImagePlan } from '../records/image-plan'

/** Names a plan among all plans of a project; the position counts from 1. */
export function promptKey(directionId: string, plan: ImagePlan, position: number): string {
  return `${directionId}:${planNumber(plan, position)}`
}

export function planNumber(plan: ImagePlan, position: number): number {
  return Number(plan.index ?? position)
}

import type { ImagePlan } from '../../api/records/image-plan'

/** The plan's own number, or else its 1-based position. */
export function planNumber(plan: ImagePlan, position: number): number {
  return Number(plan.index ?? position)
}

/** Identifies one image's prompt within a project. */
export function promptKey(directionId: string, plan: ImagePlan, position: number): string {
  return `${directionId}:${planNumber(plan, position)}`
}

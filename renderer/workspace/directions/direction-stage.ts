import type { Project } from '../../api/records/project'

/** How far a project's directions are on their way to images. */
export type DirectionStage = 'open' | 'generating' | 'completed' | 'delivered' | 'retired'

export function directionStage(
  project: Project,
  images: {
    /** Being made, on the service or here. */
    underWay: boolean
    /** As many as the project is to have. */
    complete: boolean
  },
): DirectionStage {
  if (project.workflow_retired) return 'retired'
  if (project.status === 'delivered') return 'delivered'
  if (images.complete) return 'completed'
  return images.underWay || project.status === 'generating' ? 'generating' : 'open'
}

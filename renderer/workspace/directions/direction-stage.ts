import type { Project } from '../../api/records/project'

/** How far a project has come from directions to images. */
export type DirectionStage = 'open' | 'generating' | 'completed' | 'delivered' | 'retired'

export function directionStage(
  project: Project,
  images: {
    /** Images are being generated, on the service or locally. */
    inProgress: boolean
    /** The project has all the images it asked for. */
    complete: boolean
  },
): DirectionStage {
  if (project.workflow_retired) return 'retired'
  if (project.status === 'delivered') return 'delivered'
  if (images.complete) return 'completed'
  return images.inProgress || project.status === 'generating' ? 'generating' : 'open'
}

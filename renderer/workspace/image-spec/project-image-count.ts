import type { Project } from '../../api/records/project'

/** The project's target image count, or `fallback` while "auto" is unresolved. */
export function projectImageCount(
  project: Pick<Project, 'target_image_count' | 'resolved_target_image_count'> | null | undefined,
  fallback = 1,
): number {
  const target = project?.target_image_count
  if (typeof target === 'number') return target
  const resolved = project?.resolved_target_image_count
  return typeof resolved === 'number' && resolved >= 1 ? resolved : fallback
}

import type { Project } from '../../api/records/project'

/** How many images the project is to have, as far as it is known. */
export function projectImageCount(
  project: Pick<Project, 'target_image_count' | 'resolved_target_image_count'> | null | undefined,
  fallback = 1,
): number {
  const wanted = project?.target_image_count
  if (typeof wanted === 'number') return wanted
  const settled = project?.resolved_target_image_count
  return typeof settled === 'number' && settled >= 1 ? settled : fallback
}

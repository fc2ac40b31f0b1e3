/*
 * Changes a project record in place: it clears the generation manifest and rebuilds the image
 * plans of each direction under older field names, with mostly fixed metadata.
 */
import type { ImagePlan } from '../projects/project'
import type { ProjectRecord } from '../projects/project-record'

/** Rewrites the plans in the format used before generation manifests. */
export function toLegacyContract({ project }: ProjectRecord): void {
  project.generation_manifest = null
  for (const direction of project.directions) {
    // `image_prompt` becomes `prompt`, or '' when undefined. Plan fields not named here are
    // dropped.
    direction.image_plans = direction.image_plans.map(
      ({ index, title, image_prompt: prompt = '', generation_mode, size }): ImagePlan => ({
        index,
        title,
        prompt,
        generation_mode,
        size,
        metadata: {
          angle: '平视，略微仰拍',
          subject: title,
          lighting: '左上方柔和侧光',
          tone: '深松绿与柿红',
          composition: '主体在下三分之二，标题竖排在右',
          avoid: '价格、人物、其他标志',
        },
      }),
    )
  }
}

import type { ImagePlan } from './image-plan'

/** One creative proposal of the designer. */
export interface DesignDirection {
  id: string
  name: string
  description?: string | null
  scene?: string | null
  reason?: string | null
  keywords?: string[] | null
  image_plans?: ImagePlan[] | null
  created_at?: string | null
}

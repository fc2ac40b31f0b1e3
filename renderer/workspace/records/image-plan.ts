export type GenerationMode = 'single' | 'direct_single' | 'direct_batch' | 'direct_auto_batch'

/** What one image of a direction is going to be. */
export interface ImagePlan {
  /** Absent: the position in the direction's plans, counted from 1. */
  index?: number | null
  title?: string | null
  purpose?: string | null
  /** "unified_proposal_v3", or an older contract with prompts in several fields. */
  contract_version?: string | null
  image_prompt?: string | null
  prompt?: string | null
  final_prompt?: string | null
  description?: string | null
  scene?: string | null
  generation_mode?: GenerationMode | null
  /** Pixels, such as "1024x1536". */
  size?: string | null
  metadata?: Record<string, unknown> | null
  angle?: string | null
  subject?: string | null
  lighting?: string | null
  tone?: string | null
  composition?: string | null
  selling_point?: string | null
  background?: string | null
  requirements?: string | null
  avoid?: string | null
}

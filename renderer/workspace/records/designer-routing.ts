import type { Designer } from './designer'

export interface DesignerRecommendation {
  designer_id: string
  designer?: Partial<Designer> | null
  reason?: string | null
  risk?: string | null
  suggested_questions?: string[] | null
}

/** Whether the chosen designer suits the brief, and who would suit it better. */
export interface RoutingEvaluation {
  /** "recommend", "routing_unavailable", or another word: the current designer may go on. */
  action: string
  recommendations?: DesignerRecommendation[] | null
  assistant_text?: string | null
  prompt_readiness?: {
    eligible?: boolean | null
    score?: number | null
    threshold?: number | null
  } | null
  /** Together with an eligible brief it allows generation without proposals. */
  direct_generation_token?: string | null
}

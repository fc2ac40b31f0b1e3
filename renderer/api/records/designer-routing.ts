import * as v from 'valibot'
import {
  listOf,
  maybe,
  maybeBoolean,
  maybeNumber,
  maybeString,
  openEnum,
  openObject,
} from '../../../contract/tolerant-schema'
import { DesignerSchema } from './designer'

const DesignerRecommendationSchema = openObject({
  designer_id: v.string(),
  designer: maybe(openObject({ ...DesignerSchema.entries, id: maybeString })),
  reason: maybeString,
  risk: maybeString,
  suggested_questions: maybe(listOf(v.string())),
})
export type DesignerRecommendation = v.InferOutput<typeof DesignerRecommendationSchema>

/** Whether the selected designer suits the brief, and who would suit it better. */
export const RoutingEvaluationSchema = openObject({
  /** Any action other than the two listed means that the current designer can continue. */
  action: v.fallback(openEnum<'recommend' | 'routing_unavailable'>(), ''),
  recommendations: maybe(listOf(DesignerRecommendationSchema)),
  assistant_text: maybeString,
  prompt_readiness: maybe(
    openObject({ eligible: maybeBoolean, score: maybeNumber, threshold: maybeNumber }),
  ),
  /** Lets an eligible brief be generated without proposals. */
  direct_generation_token: maybeString,
})
export type RoutingEvaluation = v.InferOutput<typeof RoutingEvaluationSchema>

import * as v from 'valibot'
import { maybe, maybeNumber, maybeString, openObject } from '../../../contract/tolerant-schema'

/** The service sends some descriptive fields as numbers. */
const planText = maybe(v.union([v.string(), v.pipe(v.number(), v.transform(String))]))

const GENERATION_MODES = ['single', 'direct_single', 'direct_batch', 'direct_auto_batch'] as const
export type GenerationMode = (typeof GENERATION_MODES)[number]

/** Describes one image of a direction. */
export const ImagePlanSchema = openObject({
  /** Defaults to the 1-based position among the direction's plans. */
  index: maybeNumber,
  title: planText,
  purpose: planText,
  /** "unified_proposal_v3", or an older contract that spreads the prompt over several fields. */
  contract_version: maybeString,
  image_prompt: planText,
  prompt: planText,
  final_prompt: planText,
  description: planText,
  scene: planText,
  generation_mode: maybe(v.picklist(GENERATION_MODES)),
  /** The image size in pixels, such as "1024x1536". */
  size: planText,
  metadata: maybe(v.record(v.string(), v.unknown())),
  angle: planText,
  subject: planText,
  lighting: planText,
  tone: planText,
  composition: planText,
  selling_point: planText,
  background: planText,
  requirements: planText,
  avoid: planText,
})
export type ImagePlan = v.InferOutput<typeof ImagePlanSchema>

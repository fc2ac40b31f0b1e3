import * as v from 'valibot'
import { listOf, maybe, maybeString, openObject } from '../../../contract/tolerant-schema'
import { ImagePlanSchema } from './image-plan'

/** One creative proposal by the designer. */
export const DesignDirectionSchema = openObject({
  id: v.string(),
  name: v.fallback(v.string(), ''),
  description: maybeString,
  scene: maybeString,
  reason: maybeString,
  keywords: maybe(listOf(v.string())),
  // A malformed plan stays in the list: plans without an index are numbered by position.
  image_plans: maybe(v.array(v.fallback(ImagePlanSchema, {}))),
  created_at: maybeString,
})
export type DesignDirection = v.InferOutput<typeof DesignDirectionSchema>

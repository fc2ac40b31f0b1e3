import * as v from 'valibot'
import {
  maybeBoolean,
  maybeNumber,
  maybeString,
  openObject,
} from '../../../contract/tolerant-schema'

export const DesignerSchema = openObject({
  id: v.string(),
  name: v.fallback(v.string(), ''),
  avatar_url: maybeString,
  /** The greeting shown before a brief is sent. */
  opening_message: maybeString,
  is_default: maybeBoolean,
  direction_label: maybeString,
  /** A brief for this designer needs at least one image. */
  requires_image_asset: maybeBoolean,
  watermark_requires_vip: maybeBoolean,
  default_image_resolution_tier: maybeString,
  default_image_aspect_ratio: maybeString,
  default_image_width: maybeNumber,
  default_image_height: maybeNumber,
})
export type Designer = v.InferOutput<typeof DesignerSchema>

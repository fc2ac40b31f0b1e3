import * as v from 'valibot'
import {
  listOf,
  maybe,
  maybeBoolean,
  maybeNumber,
  maybeString,
  openEnum,
  openObject,
} from './tolerant-schema'
import { keepUnread, restoreUnread } from './unread-values'

// The editor saves what it read, so these schemas keep unknown fields and nulls at every depth, and
// reject a document rather than drop one of its layers. Colors are "#RRGGBB" or "#RRGGBBAA".

const nullableString = v.fallback(v.nullable(v.string()), null)

const LayerSizeSchema = openObject({ width: v.number(), height: v.number() })
export type LayerSize = v.InferOutput<typeof LayerSizeSchema>

const LayerBoxSchema = openObject({ x: v.number(), y: v.number(), ...LayerSizeSchema.entries })

const LayerTextFontSchema = openObject({
  family_id: maybeString,
  family: maybeString,
  /** The font size in pixels. */
  size: maybeNumber,
  weight: maybeNumber,
  italic: maybeBoolean,
  fallback_used: maybeBoolean,
})
export type LayerTextFont = v.InferOutput<typeof LayerTextFontSchema>

/** A styled range of a text, in UTF-16 code units; `end` is exclusive. */
const LayerStyleRunSchema = openObject({
  start: maybeNumber,
  end: maybeNumber,
  font: maybe(LayerTextFontSchema),
  fill: maybeString,
  text_decoration: maybe(openEnum<'none' | 'underline' | 'strikethrough'>()),
})
export type LayerStyleRun = v.InferOutput<typeof LayerStyleRunSchema>

const LayerNodeStrokeSchema = openObject({
  enabled: maybeBoolean,
  color: maybeString,
  width: maybeNumber,
  opacity: maybeNumber,
})
export type LayerNodeStroke = v.InferOutput<typeof LayerNodeStrokeSchema>

const LayerNodeShadowSchema = openObject({
  enabled: maybeBoolean,
  color: maybeString,
  blur: maybeNumber,
  spread: maybeNumber,
  offset_x: maybeNumber,
  offset_y: maybeNumber,
})
export type LayerNodeShadow = v.InferOutput<typeof LayerNodeShadowSchema>

/** Where the service recognized a text in the image; the boxes are relative to the canvas. */
const LayerRecognitionSchema = openObject({
  source: maybeString,
  bbox: maybe(LayerBoxSchema),
  render_bbox: maybe(LayerBoxSchema),
})
export type LayerRecognition = v.InferOutput<typeof LayerRecognitionSchema>

/** The state of comparing a recognized text's color with the source image. */
const ColorCheckRecordSchema = openObject({
  version: maybeString,
  status: maybe(openEnum<'pending' | 'passed' | 'corrected' | 'uncertain' | 'skipped'>()),
  reason: maybeString,
  confidence: maybeNumber,
  duration_ms: maybeNumber,
  original_fill: maybeString,
  corrected_fill: maybeString,
  /** The image and the separation that the color came from. */
  source_sha256: maybeString,
  separation_id: maybeString,
})
export type ColorCheckRecord = v.InferOutput<typeof ColorCheckRecordSchema>

/** One layer. Its position is relative to its parent, or to the canvas if it has none. */
const LayerNodeSchema = openObject({
  id: v.string(),
  type: openEnum<'image' | 'group' | 'frame' | 'text' | 'rectangle' | 'ellipse' | 'path'>(),
  name: v.fallback(v.string(), ''),
  parent_id: maybeString,
  ...LayerBoxSchema.entries,
  /** The angle in degrees. */
  rotation: v.fallback(v.number(), 0),
  opacity: v.fallback(v.number(), 1),
  visible: v.fallback(v.boolean(), true),
  locked: v.fallback(v.boolean(), false),
  /** "source_edit_group" holds what the user has placed on the source image. */
  role: maybe(openEnum<'source_edit_group'>()),

  asset_id: maybeString,
  image_scale_mode: maybe(openEnum<'fill' | 'fit' | 'crop' | 'tile'>()),
  /** SVG path data. */
  geometry: maybeString,
  fill: maybeString,
  stroke: maybe(LayerNodeStrokeSchema),
  shadow: maybe(LayerNodeShadowSchema),

  text: maybeString,
  font: maybe(LayerTextFontSchema),
  /** A multiple of the font size. */
  line_height: maybeNumber,
  /** The spacing in pixels. */
  letter_spacing: maybeNumber,
  text_align: maybe(openEnum<'left' | 'center' | 'right' | 'justified'>()),
  text_align_vertical: maybe(openEnum<'top' | 'center' | 'bottom'>()),
  text_decoration: maybe(openEnum<'none' | 'underline' | 'strikethrough'>()),
  style_runs: maybe(listOf(LayerStyleRunSchema)),
  writing_mode: maybe(openEnum<'vertical_columns'>()),

  recognition: maybe(LayerRecognitionSchema),
  /** "pending" until a recognized text has been sized to its box. */
  text_fit: maybe(openEnum<'pending' | 'done'>()),
  /**
   * Which sides of the box follow the text. Absent from recognized text before its first edit, whose
   * box is fixed, and from other text that wraps at its width.
   */
  text_auto_resize: maybe(openEnum<'height' | 'width_and_height'>()),
  needs_review: maybeBoolean,
  color_check: maybe(ColorCheckRecordSchema),
  /** Recognition data that the editor does not send back. */
  baseline_y: maybeNumber,
  confidence: maybeNumber,
})
export type LayerNode = v.InferOutput<typeof LayerNodeSchema>

/** The layer to send to the service, with the values that the schema could not read. */
export function layerNodeToSend(node: LayerNode): object {
  return restoreUnread(LayerNodeSchema, node)
}

/** The part of a document that the editor saves. */
const LayerDocumentBodySchema = openObject({
  revision: v.fallback(v.number(), 0),
  canvas: LayerSizeSchema,
  groups: openObject({ ai_text_group_id: v.string(), user_overlay_group_id: v.string() }),
  background: openObject({ node_id: v.string() }),
  /** Saved with parents before their children and siblings from bottom to top. */
  nodes: v.array(keepUnread(LayerNodeSchema)),
})
export type LayerDocumentBody = v.InferOutput<typeof LayerDocumentBodySchema>

/** One run of splitting an image into its background and texts. */
const LayerSeparationSchema = openObject({
  id: v.string(),
  status: openEnum<'queued' | 'running' | 'succeeded' | 'partial_failed' | 'failed' | 'canceled'>(),
  /** The job id, used to cancel it. */
  run_id: v.fallback(v.string(), ''),
  attempt_count: v.fallback(v.number(), 0),
  input_document_revision: maybeNumber,
})
export type LayerSeparation = v.InferOutput<typeof LayerSeparationSchema>

export const LayerExportRecordSchema = openObject({
  id: v.string(),
  format: v.fallback(v.string(), ''),
  download_url: v.string(),
  document_revision: v.fallback(v.number(), 0),
})
export type LayerExportRecord = v.InferOutput<typeof LayerExportRecordSchema>

/** An image with its layers, as the service stores it. */
export const LayerDocumentSchema = openObject({
  id: v.string(),
  /** A save sends this value as its base revision. */
  revision: v.number(),
  project_id: nullableString,
  project_name: v.fallback(v.string(), ''),
  /** "layer_edit": a project that holds only layer work. */
  project_kind: v.fallback(v.picklist(['designer', 'layer_edit']), 'designer'),
  source_name: nullableString,
  source_url: v.string(),
  source_asset_id: v.string(),
  source_sha256: v.fallback(v.string(), ''),
  /** The image without its texts; null until a separation has produced it. */
  clean_background_url: nullableString,
  clean_background_asset_id: nullableString,
  /** The separation whose result the layers hold. */
  stable_separation_id: nullableString,
  /** "separating" or "retrying" while a separation runs. */
  status: v.fallback(v.string(), ''),
  /** The latest separation. */
  active_separation: v.fallback(v.nullable(LayerSeparationSchema), null),
  separation_credits: v.fallback(v.number(), 0),
  exports: listOf(LayerExportRecordSchema),
  canvas: LayerSizeSchema,
  document: LayerDocumentBodySchema,
})
export type LayerDocument = v.InferOutput<typeof LayerDocumentSchema>

/**
 * The largest layer image that the host reads. Repainted photographs are saved as PNG and are
 * large.
 */
export const LAYER_ASSET_MAX_BYTES = 128 * 1024 * 1024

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
import { ConversationMessageSchema } from './conversation-message'
import { DesignDirectionSchema } from './design-direction'
import { DesignerSchema } from './designer'
import { GenerationManifestSchema } from './generation-manifest'
import { ImageCountSchema, StoredImageSpecSchema } from './image-spec'
import { ImageVariantSchema } from './image-variant'
import { parseServerTime } from './parse-server-time'

const ProjectStatusSchema = openEnum<
  | 'draft'
  | 'not_started'
  | 'waiting_clarification'
  | 'waiting_direction'
  | 'ready_to_generate'
  | 'generating'
  | 'delivered'
  | 'failed'
>()
export type ProjectStatus = v.InferOutput<typeof ProjectStatusSchema>

/** A "layer_edit" project holds only layer work and opens in the layer editor. */
const ProjectKindSchema = v.picklist(['designer', 'layer_edit'])
export type ProjectKind = v.InferOutput<typeof ProjectKindSchema>

/** One design job, from the brief to its delivered images. */
export const ProjectSchema = openObject({
  id: v.pipe(v.string(), v.nonEmpty()),
  name: maybeString,
  brief_summary: maybeString,
  status: v.fallback(ProjectStatusSchema, 'not_started'),
  project_kind: maybe(ProjectKindSchema),
  designer_id: v.fallback(v.string(), ''),
  designer: maybe(DesignerSchema),
  directions: maybe(listOf(DesignDirectionSchema)),
  selected_direction_id: maybeString,
  variants: maybe(listOf(ImageVariantSchema)),
  messages: maybe(listOf(ConversationMessageSchema)),
  generation_manifest: maybe(GenerationManifestSchema),
  ...StoredImageSpecSchema.entries,
  target_image_count: v.fallback(ImageCountSchema, 'auto'),
  /** The count that the service chose for "auto". */
  resolved_target_image_count: maybeNumber,
  target_image_count_limit: maybeNumber,
  /** Created by a workflow that no longer runs: read-only and never polled. */
  workflow_retired: maybeBoolean,
  /** Defaults to the limit in the user's `GenerationCapabilities`. */
  max_revision_rounds: maybeNumber,
  revision_count: maybeNumber,
  layer_document_id: maybeString,
  is_archived: maybeBoolean,
  created_at: v.fallback(v.string(), ''),
  updated_at: v.fallback(v.string(), ''),
})
export type Project = v.InferOutput<typeof ProjectSchema>

/** Picks the later `updated_at`, because responses can arrive out of order. */
export function newerProject(cached: Project, received: Project): Project {
  return parseServerTime(received.updated_at) < parseServerTime(cached.updated_at)
    ? cached
    : received
}

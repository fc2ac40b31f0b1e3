import type * as v from 'valibot'
import { maybeBoolean, maybeNumber, openObject } from '../../../contract/tolerant-schema'

/** What the service allows the signed-in user to request. */
export const GenerationCapabilitiesSchema = openObject({
  max_image_count: maybeNumber,
  supports_4k_resolution: maybeBoolean,
  layer_editor_enabled: maybeBoolean,
  max_revision_rounds: maybeNumber,
})
export type GenerationCapabilities = v.InferOutput<typeof GenerationCapabilitiesSchema>

/*
 * Reads the service's font manifest leniently, so that one bad entry costs only itself: `listOf`
 * drops items that fail their schema, and fallbacks fill in the other fields.
 */
import * as v from 'valibot'
import { listOf, openObject } from './tolerant-schema'

/**
 * Only `url` is required: a source with nothing else gets weight 400 and style 'normal'.
 */
const LayerFontSourceSchema = openObject({
  weight: v.fallback(v.number(), 400),
  style: v.fallback(v.string(), 'normal'),
  url: v.string(),
  byte_length: v.fallback(v.number(), 0),
  sha256: v.fallback(v.string(), ''),
})

/**
 * Without a string `id` and `family` the whole font is dropped.
 */
const LayerFontSchema = openObject({
  id: v.string(),
  family: v.string(),
  display_name: v.fallback(v.string(), ''),
  /** A generic family, such as "sans-serif". */
  fallback: v.fallback(v.string(), 'sans-serif'),
  license: v.fallback(v.string(), ''),
  weights: listOf(v.number()),
  sources: listOf(LayerFontSourceSchema),
})
export type LayerFont = v.InferOutput<typeof LayerFontSchema>

/** The fonts that the service offers to layer documents. */
export const FontManifestSchema = openObject({
  version: v.fallback(v.string(), ''),
  fonts: listOf(LayerFontSchema),
})
export type FontManifest = v.InferOutput<typeof FontManifestSchema>

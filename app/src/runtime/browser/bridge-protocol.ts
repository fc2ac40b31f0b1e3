import * as v from 'valibot'

/** A message with an id is a call and gets a response with that id; others are one-way. */
export const FromPageSchema = v.union([
  v.object({ id: v.number(), channel: v.string(), args: v.array(v.unknown()) }),
  v.object({ channel: v.string(), payload: v.optional(v.unknown()) }),
])

export type FromPage = v.InferOutput<typeof FromPageSchema>

export type FromHost =
  { id: number; result?: unknown; error?: string } | { channel: string; payload: unknown }

/** A message with an id is a call and gets a response with that id; others are one-way. */
export type FromPage =
  { id: number; channel: string; args: unknown[] } | { channel: string; payload: unknown }

export type FromHost =
  { id: number; result?: unknown; error?: string } | { channel: string; payload: unknown }

/** A call carries an id and is answered under it; any other message is answered by nothing. */
export type FromPage =
  { id: number; channel: string; args: unknown[] } | { channel: string; payload: unknown }

export type FromHost =
  { id: number; reply?: unknown; error?: string } | { channel: string; payload: unknown }

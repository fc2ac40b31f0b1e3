/** A pinned font by id, or a file of the service's font manifest. */
export type LayerFontRequest =
  string | { id: string; url: string; byteLength: number; sha256: string }

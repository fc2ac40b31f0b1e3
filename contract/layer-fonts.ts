/** A pinned font by id, or a file of the service's font manifest. */
export type LayerFontRequest =
  string | { id: string; url: string; byteLength: number; sha256: string }

/** The error message of a download that sent no data for too long. The page may ask again. */
export const LAYER_FONT_STALLED = 'Layer editor font download stalled.'

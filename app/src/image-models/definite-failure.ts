/** The model service certainly produced nothing, so the same request may be sent again. */
export class DefiniteFailure extends Error {}

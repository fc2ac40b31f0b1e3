/** The model definitely produced nothing, so the request is safe to retry. */
export class DefiniteFailure extends Error {}

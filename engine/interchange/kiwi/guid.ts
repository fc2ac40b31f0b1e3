export interface GUID {
  sessionID: number
  localID: number
}

/** A GUID as "session:local". It looks like an engine node id but is not one. */
export type GuidText = string

export function guidToString({ sessionID, localID }: GUID): GuidText {
  return `${sessionID}:${localID}`
}

export function guidPathToString(guids: readonly GUID[]): string {
  return guids.map(guidToString).join('/')
}

/** Lenient: accepts a variable or collection prefix, and reads a missing number as 0. */
export function parseGuid(text: string): GUID {
  const [sessionID = 0, localID = 0] = text
    .replace(/^(VariableID|VariableCollectionId):(?=\d+:\d+$)/, '')
    .split(':')
    .map((part) => Number.parseInt(part, 10) || 0)
  return { sessionID, localID }
}

export function parseStrictGuid(text: string | null | undefined): GUID | undefined {
  return text && /^\d+:\d+$/.test(text) ? parseGuid(text) : undefined
}

export function guidValueToString(guid: Partial<GUID> | undefined): GuidText | null {
  const { sessionID, localID } = guid ?? {}
  if (sessionID === undefined || localID === undefined) return null
  return guidToString({ sessionID, localID })
}

export function guidRefToString(reference: { guid?: GUID } | undefined): GuidText | null {
  return guidValueToString(reference?.guid)
}

// The document spells the engine's enumerations in lower case.

export const SCALE_MODES = ['FILL', 'FIT', 'CROP', 'TILE'] as const
export const HORIZONTAL_ALIGNMENTS = ['LEFT', 'CENTER', 'RIGHT', 'JUSTIFIED'] as const
export const VERTICAL_ALIGNMENTS = ['CENTER', 'TOP', 'BOTTOM'] as const
export const TEXT_DECORATIONS = ['NONE', 'UNDERLINE', 'STRIKETHROUGH'] as const

/** Maps a document's enum value to the engine's. An absent or unknown one maps to `values[0]`. */
export function readEnum<Value extends string>(
  values: readonly [Value, ...Value[]],
  text: string | null | undefined,
): Value {
  return values.find((value) => value.toLowerCase() === text) ?? values[0]
}

export function writeEnum<Value extends string>(value: Value): Lowercase<Value> {
  return value.toLowerCase() as Lowercase<Value>
}

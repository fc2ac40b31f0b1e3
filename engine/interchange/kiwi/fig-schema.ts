import { encodeBinarySchema, type Field, parseSchema, type Schema } from 'kiwi-schema'
import schemaText from './fig-schema.kiwi?raw'

export function parseFigSchema(text: string): Schema {
  return parseSchema(text)
}

/** Rejects repeated field names and enum values, which kiwi's own verifier lets through. */
export function checkFigSchemaDefinitions(schema: Schema): void {
  for (const { name, kind, fields } of schema.definitions) {
    const where = JSON.stringify(name)
    const sameName = firstRepeat(fields, (field) => field.name)
    if (sameName) {
      fail(`The field ${JSON.stringify(sameName.name)} is defined twice in ${where}`, sameName)
    }
    const sameValue = kind === 'ENUM' && firstRepeat(fields, (field) => field.value)
    if (sameValue) fail(`The enum value ${sameValue.value} is used twice in ${where}`, sameValue)
  }
}

function firstRepeat(fields: Field[], keyOf: (field: Field) => unknown): Field | undefined {
  const seen = new Set<unknown>()
  for (const field of fields) {
    if (seen.has(keyOf(field))) return field
    seen.add(keyOf(field))
  }
}

function fail(message: string, { line, column }: Field): never {
  throw Object.assign(new Error(message), { line, column })
}

/** The schema that the engine writes with. A file is always read with its own. */
export const FigSchema = parseFigSchema(schemaText)
checkFigSchemaDefinitions(FigSchema)

export function encodeFigSchemaBinary(): Uint8Array {
  return encodeBinarySchema(FigSchema)
}

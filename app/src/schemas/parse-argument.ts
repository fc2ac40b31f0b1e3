import * as v from 'valibot'

/** Parses input from a page. Throws the schema's own message, or else names the invalid field. */
export function parseArgument<Schema extends v.GenericSchema>(
  schema: Schema,
  input: unknown,
): v.InferOutput<Schema> {
  // valibot's default messages quote the input, which may be huge or an API key.
  const result = v.safeParse(schema, input, { abortEarly: true, message: '' })
  if (result.success) return result.output
  const [issue] = result.issues
  throw new Error(issue.message || `Invalid argument: ${v.getDotPath(issue) ?? 'input'}`)
}

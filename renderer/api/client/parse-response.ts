import * as v from 'valibot'
import { DesktopApiError } from './desktop-api-error'

/** Parses the data of a successful response; throws a user-facing error if it is unusable. */
export function parseResponse<const Schema extends v.GenericSchema>(
  schema: Schema,
  data: unknown,
): v.InferOutput<Schema> {
  const result = v.safeParse(schema, data)
  if (result.success) return result.output
  const error = new DesktopApiError('INVALID_RESPONSE', '服务返回格式不正确。', 200)
  error.cause = v.summarize(result.issues)
  throw error
}

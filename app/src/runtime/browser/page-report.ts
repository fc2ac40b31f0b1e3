import * as v from 'valibot'
import { parseJson } from '../../schemas/json-object'

const UrlSchema = v.pipe(v.string(), v.url())

const PageReportSchema = v.variant('type', [
  v.object({ type: v.literal('new-window'), url: UrlSchema }),
  // A navigation to a URL that is not HTTP.
  v.object({ type: v.literal('navigate'), url: UrlSchema }),
  v.object({ type: v.literal('visibility'), hidden: v.boolean() }),
  v.object({ type: v.picklist(['close', 'focus', 'resized']) }),
])

/** A message from the injected page script to its window. */
export type PageReport = v.InferOutput<typeof PageReportSchema>

/** Returns undefined for a malformed report: a page can tamper with what its script sends. */
export function parsePageReport(text: string): PageReport | undefined {
  const result = v.safeParse(PageReportSchema, parseJson(text))
  return result.success ? result.output : undefined
}

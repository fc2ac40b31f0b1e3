/*
 * Fetches an update feed and tells whether it names the expected version.
 */
import * as v from 'valibot'
import { stringField } from '../schemas/tolerant-fields'
import { type TrustedSources, trustedUrl } from './trusted-url'

const UpdateFeedSchema = v.fallback(v.object({ url: stringField, name: stringField }), {
  url: '',
  name: '',
})

/** Whether the JSON feed offers the version. Throws if its archive URL is untrusted. */
export async function validateFeed(
  fetchFeed: typeof fetch,
  feedUrl: string,
  version: string,
  sources: TrustedSources,
): Promise<boolean> {
  const response = await fetchFeed(feedUrl, { headers: { Accept: 'application/json' } })
  // This must come before the JSON is read: a 204 also counts as ok but has no body to parse.
  if (response.status === 204) return false
  if (!response.ok) throw new Error(`更新 feed 获取失败（${response.status}）。`)
  const feed = v.parse(UpdateFeedSchema, await response.json())
  // Runs before the comparison, so an untrusted URL throws even if the version differs.
  trustedUrl(feed.url, sources, '更新文件')
  return feed.name === version
}

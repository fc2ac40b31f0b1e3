/*
 * Checks with a test host and a temporary folder that saving all images still delivers the valid
 * ones when one has expired.
 */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../app/src/testing/temporary-folder'
import { openWorkspace, startTestHost } from '../testing/open-test-workspace'

test('an expired image does not keep the other images from being saved', async () => {
  const { control, runtime } = await startTestHost()
  const seed = { state: 'delivered', imageCount: 3, expiredImages: 1 } as const
  const { project } = control.seedProject(seed)
  const { operations, until, state } = openWorkspace(`/agent?project_id=${project.id}`)
  await until((current) => current.runtime.project)
  runtime.chosenPath = temporaryFolder()
  await operations.downloadAllArtworks()
  // One of the three images has expired and is requested last, so two files are written before the
  // host stops.
  expect(readdirSync(runtime.chosenPath)).toHaveLength(2)
  expect(state().toast?.message).toBe('已保存 2/3 张，图片超过 30 天，已失效。')
})

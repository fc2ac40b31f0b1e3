/*
 * Takes the composer through an update restart: the first page saves its state on the prepare
 * event and stops, a second page at the same path restores it, and a third shows that the restored
 * size does not come back again.
 */
import { expect, test } from 'vitest'
import { openWorkspace, startTestHost } from '../testing/open-test-workspace'

test('an update restart restores the composer, without the image being revised', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'delivered', imageCount: 1 }).project
  const path = `/agent?project_id=${id}`
  const before = openWorkspace(path)
  const { runtime } = await before.until((current) => current.runtime.project)
  before.operations.beginVariantRevision(runtime.project!.variants![0]!)
  before.operations.editComposerText('标题大一点')
  // The save fails, so only the composer has the new size.
  control.failNext({ method: 'PATCH', path: '/api/projects/:id', status: 500 })
  before.operations.editImageWidth('1000')
  before.operations.commitImageSize()
  const captured: unknown[] = []
  const detail = { capture: (state: unknown) => captured.push(state) }
  before.page.document.dispatchEvent(new CustomEvent('orvanta:update-prepare', { detail }))
  before.controller.stop()
  // `assets` is empty although a revision was begun, because its source image is filtered out of
  // the saved state.
  expect(captured).toMatchObject([{ path, brief: '标题大一点', assets: [] }])

  const after = openWorkspace(path)
  // Waits for the project response, since that is what could overwrite the restored width.
  await after.until((current) => current.runtime.project)
  expect(after.state()).toMatchObject({ composerText: '标题大一点', widthInput: '1000' })
  // The typed size is restored only once.
  const later = openWorkspace(path)
  await later.until((current) => current.runtime.project)
  expect(later.state().widthInput).not.toBe('1000')
})

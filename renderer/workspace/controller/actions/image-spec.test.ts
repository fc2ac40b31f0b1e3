/*
 * Checks that choices of image size and count made while a save is in flight still reach the
 * service, also after the user has left the project or come back to it. Each of these tests holds
 * PATCH requests with `control.holdNext`, makes further choices, then calls the returned functions
 * to let the requests through. The last test covers the 4K tier, which depends on the selected
 * model.
 */
import { expect, test } from 'vitest'
import { desktopClient } from '../../../api/client/desktop-client'
import { SERVER_MODEL } from '../../composer/models/model-choice'
import { openWorkspace, startTestHost } from '../testing/open-test-workspace'
import type { AgentWorkspaceController } from '../workspace-controller'

const CHANGE = { method: 'PATCH', path: '/api/projects/:id' }

test('a value picked while a save is pending is saved too', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'questions' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project)

  // The hold must exist before the ratio changes, because that change starts the first save. The
  // typed width is then committed while that save is held, so 1000 can reach the project only
  // through a follow-up.
  const saveSize = control.holdNext(CHANGE)
  operations.changeAspectRatio('custom')
  operations.editImageWidth('1000')
  operations.commitImageSize()
  saveSize()
  await until((current) => current.runtime.project?.image_width === 1000)

  const saveCount = control.holdNext(CHANGE)
  // 5 goes out and is held, and 6 and 7 arrive meanwhile. Only the last pick has to reach the
  // project, so the test waits for 7.
  for (const count of [5, 6, 7]) operations.commitImageCount(count)
  saveCount()
  await until((current) => current.runtime.project?.target_image_count === 7)
  expect(state()).toMatchObject({ imageCount: 7, widthInput: '1000' })
})

test.each<[page: string, open: (controller: AgentWorkspaceController, otherId: string) => void]>([
  ['new brief', (controller) => controller.visit('/agent')],
  ['project that loads slowly', (controller, id) => controller.visit(`/agent?project_id=${id}`)],
  ['page outside the workspace', (controller) => controller.stop()],
])('a value picked while a save is pending is saved after opening a %s', async (_, openPage) => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'questions' }).project
  const other = control.seedProject({ state: 'questions' }).project
  const { controller, operations, until } = openWorkspace(`/agent?project_id=${id}`)
  const { imageSpec, imageCount } = await until(
    (current) => current.runtime.project && current.capabilities,
  )
  // Size and count are saved by separate requests that can be pending together, so one hold is
  // needed for each.
  const releases = [control.holdNext(CHANGE), control.holdNext(CHANGE)]
  // The user returns to the values that the project still has.
  for (const ratio of ['1:1', imageSpec.image_aspect_ratio] as const) {
    operations.changeAspectRatio(ratio)
  }
  for (const count of [5, imageCount]) operations.commitImageCount(count)
  // Keeps the other project's runtime loading until the assertions are done, which is what makes
  // the second page "load slowly".
  const loadOther = control.holdNext({ path: '/api/v2/projects/:id/runtime' })
  openPage(controller, other.id)
  for (const release of releases) release()
  const saved = () => control.requests(CHANGE).map(({ body }) => body)
  // Four requests are the two held ones, with 1:1 and 5, and a follow-up for each that restores
  // the original value. Without the follow-ups the project would keep 1:1 and 5.
  await expect.poll(saved, { timeout: 5000 }).toHaveLength(4)
  expect(saved()).toContainEqual({ target_image_count: imageCount })
  expect(saved()).toContainEqual(imageSpec)
  loadOther()
})

test('a value picked after returning to the project replaces one whose save is pending', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'questions' }).project
  const path = `/agent?project_id=${id}`
  const { controller, operations, until } = openWorkspace(path)
  await until((current) => current.runtime.project && current.capabilities)
  const holdSaves = () => [control.holdNext(CHANGE), control.holdNext(CHANGE)]
  const firstSaves = holdSaves()
  operations.changeAspectRatio('1:1')
  operations.commitImageCount(5)
  controller.visit('/agent')
  controller.visit(path)
  await until((current) => current.runtime.project)
  operations.changeAspectRatio('16:9')
  operations.commitImageCount(7)
  controller.visit('/agent')
  // The new holds are placed before the first saves are released, so that the follow-ups with 16:9
  // and 7 are caught and still pending when the user returns.
  const secondSaves = holdSaves()
  for (const release of firstSaves) release()
  await expect.poll(() => control.requests(CHANGE), { timeout: 5000 }).toHaveLength(4)
  controller.visit(path)
  await until((current) => current.runtime.project)
  operations.changeAspectRatio('4:3')
  operations.commitImageCount(6)
  // The held follow-ups carry 16:9 and 7, but 4:3 and 6 were picked after them and must be what
  // the project ends up with.
  for (const release of secondSaves) release()
  await until(
    ({ runtime: { project } }) =>
      project?.target_image_count === 6 && project.image_aspect_ratio === '4:3',
  )
})

test('4K is ordered only from a model that supports it', async () => {
  const { control, service } = await startTestHost()
  const { id } = control.seedProject({ state: 'directions' }).project
  const own = await desktopClient.models.save({
    name: '本机',
    baseUrl: service.apiUrl,
    modelId: 'poster-image-1',
    enabled: true,
  })
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project && current.capabilities)
  operations.chooseModel(own.id)
  operations.changeResolutionTier('4K')
  await until((current) => current.runtime.project?.image_resolution_tier === '4K')

  // Switching the model lowers the tier in the store and raises the notice, but does not save, so
  // the project still has 4K.
  operations.chooseModel(SERVER_MODEL)
  expect(state()).toMatchObject({
    imageSpec: { image_resolution_tier: '2K' },
    unsupported4kNotice: true,
  })
  // The project still has the size chosen for the own model.
  const later = openWorkspace(`/agent?project_id=${id}`)
  // A second workspace on the same project reads 4K from the service and has to arrive at the same
  // lowered spec by itself, once the capabilities are known.
  await later.until((current) => current.runtime.project && current.capabilities)
  expect(later.state().imageSpec).toEqual(state().imageSpec)
  await operations.generateImages()
  const [request] = control.requests({ path: '/api/v2/projects/:id/generate' })
  expect(request?.body).toMatchObject(state().imageSpec)
  expect(state().imageSpec).toMatchObject({ image_resolution_tier: '2K', image_height: 2304 })
})

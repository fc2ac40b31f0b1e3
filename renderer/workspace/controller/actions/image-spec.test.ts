import { expect, test } from 'vitest'
import { openWorkspace, startTestHost } from '../testing/open-test-workspace'

const CHANGE = { method: 'PATCH', path: '/api/projects/:id' }

test('a value picked while a save is pending is saved too', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'questions' }).project
  const { operations, until, state } = openWorkspace(`/agent?project_id=${id}`)
  await until((current) => current.runtime.project)

  const saveSize = control.holdNext(CHANGE)
  operations.changeAspectRatio('custom')
  operations.editImageWidth('1000')
  operations.commitImageSize()
  saveSize()
  await until((current) => current.runtime.project?.image_width === 1000)

  const saveCount = control.holdNext(CHANGE)
  for (const count of [5, 6, 7]) operations.commitImageCount(count)
  saveCount()
  await until((current) => current.runtime.project?.target_image_count === 7)
  expect(state()).toMatchObject({ imageCount: 7, widthInput: '1000' })
})

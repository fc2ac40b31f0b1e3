/*
 * Checks how a size change and prompt edits of the same project work together when the size is
 * saved only after the user has left.
 */
import { expect, test } from 'vitest'
import { openWorkspace, startTestHost } from '../testing/open-test-workspace'

test('a size saved after the project is left does not conflict with its edited prompts', async () => {
  const { control } = await startTestHost()
  const { id } = control.seedProject({ state: 'ready' }).project
  const path = `/agent?project_id=${id}`
  const { controller, operations, until } = openWorkspace(path)
  const { runtime } = await until((state) => state.runtime.project)
  const direction = runtime.project!.directions![0]!
  operations.editPlanPrompt(direction.id, direction.image_plans![0]!, 1, '雪景')
  // The held response keeps the size change unfinished until the project has been left, while the
  // edited prompt is still a draft.
  const release = control.holdNext({ method: 'PATCH', path: '/api/projects/:id' })
  operations.changeAspectRatio('1:1')
  controller.visit('/agent')
  release()
  await until((state) => state.requests.length === 0)

  // Waiting for the new ratio ensures that the prompts are saved after the size change.
  controller.visit(path)
  await until((state) => state.runtime.project?.image_aspect_ratio === '1:1')
  await operations.savePlanPrompts(direction)
  const { toast } = await until((state) => state.toast)
  expect(toast).toEqual({ kind: 'success', message: '提示词已保存。' })
})

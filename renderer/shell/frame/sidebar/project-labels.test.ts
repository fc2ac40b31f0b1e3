/*
 * Checks the texts shown in a project row and the lookup of the project that an address belongs
 * to. Times are measured against the fixed NOW, so the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { currentProjectId } from './current-project-id'
import { projectStatusLabel, relativeTimeLabel } from './project-labels'

const NOW = Date.parse('2026-03-01T12:00:00Z')
const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

// The rows sit on both sides of each unit's limit. The negative one is a time in the future, which
// reads as just now.
test.each([
  [-DAY, '刚刚'],
  [59_000, '刚刚'],
  [MINUTE, '1 分'],
  [61 * MINUTE, '1 小时'],
  [29 * DAY, '29 天'],
  [30 * DAY, '1 月'],
  [364 * DAY, '12 月'],
  [365 * DAY, '1 年'],
])('%i ms ago reads %s', (elapsed, label) => {
  // Without the "Z" the timestamp names no zone; it must still be read as UTC, or the labels would
  // shift by the machine's offset.
  const withoutZone = new Date(NOW - elapsed).toISOString().replace('Z', '')
  expect(relativeTimeLabel(withoutZone, NOW)).toBe(label)
})

test('labels missing and unknown values', () => {
  expect([relativeTimeLabel(''), relativeTimeLabel('soon')]).toEqual(['', ''])
  expect(['delivered', '', 'paused'].map(projectStatusLabel)).toEqual([
    '已交付',
    '未开始',
    'paused',
  ])
})

// "%E0" is not valid UTF-8 when decoded, and must give undefined instead of throwing.
test.each([
  ['/agent', '?project_id=7', '7'],
  ['/agent/layer-editor/project/a%20b', '', 'a b'],
  ['/agent/layer-editor/project/%E0', '', undefined],
  ['/agent/layer-editor/doc-1', '', 'p1'],
  ['/agent/layer-editor/doc-2', '', undefined],
  ['/home/tools/layer-editor', '?project_id=7', undefined],
])('%s%s belongs to project %s', (pathname, search, id) => {
  const projects = [{ id: 'p1', layer_document_id: 'doc-1' }]
  expect(currentProjectId({ pathname, search }, projects)).toBe(id)
})

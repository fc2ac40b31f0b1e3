/*
 * Checks in two tables how resume paths and page recovery states are sanitized, including which
 * fallback replaces a rejected value.
 */
import { expect, test } from 'vitest'
import { safeRecoveryState } from './safe-recovery-state'
import { safeResumePath } from './safe-resume-path'

// The `..` row resolves to `/login` before the route is checked, so its harmless-looking prefix
// does not help it.
test.each([
  [' /agent?project_id=p1#note ', '/agent?project_id=p1'],
  ['/agent/layer-editor/project/p_1-a', '/agent/layer-editor/project/p_1-a'],
  ['/agent/layer-editor/a/../../../login', '/index'],
  ['/login', '/index'],
  ['//elsewhere.test/agent', '/index'],
  ['https://elsewhere.test/agent', '/index'],
  [`/agent?q=${'a'.repeat(2048)}`, '/index'],
  [undefined, '/index'],
])('the resume path %j is sanitized to %j', (path, expected) => {
  expect(safeResumePath(path)).toBe(expected)
})

// `2 << 20` is 2,097,152 characters, above the limit of 1,048,576 bytes, so the whole record is
// dropped.
test.each([
  ['a page record', { path: '/login', brief: '海报' }, { path: '/index', brief: '海报' }],
  ['a record without path', { brief: '海报' }, { path: '/models', brief: '海报' }],
  ['2 MiB', { path: '/agent', brief: 'a'.repeat(2 << 20) }, { path: '/models' }],
  ['a list', ['/agent'], { path: '/models' }],
])('sanitizes %s', (_, value, expected) => {
  const kept = safeRecoveryState(value, '/models')
  expect(kept).toMatchObject(expected)
  // `toMatchObject` ignores extra fields, so this is what proves that the large `brief` is gone.
  expect(JSON.stringify(kept).length).toBeLessThan(1000)
})

/*
 * Pins which redirect values survive: a path within the application stays, while other hosts,
 * relative text and null become /index.
 */
import { expect, test } from 'vitest'
import { safeRedirectPath } from './safe-redirect-path'

test.each([
  ['/agent?project_id=7', '/agent?project_id=7'],
  ['//elsewhere.example', '/index'],
  ['/\\elsewhere.example', '/index'],
  ['https://elsewhere.example', '/index'],
  ['agent', '/index'],
  [null, '/index'],
])('%s redirects to %s', (value, path) => {
  expect(safeRedirectPath(value)).toBe(path)
})

/*
 * Checks how requests from framed pages are narrowed before they are sent. One function checks the
 * shape of a request, the other admits just a few calls; both give undefined for a refusal.
 */
import { expect, test } from 'vitest'
import { allowLayerToolEmbedRequest, parseEmbedApiRequest } from './embed-api-request'

const NEW_PROJECT = '/api/v2/layer-projects'
const KEY = { 'idempotency-KEY': ' k ' }

// A row without a second entry expects undefined. Accepted calls are rebuilt: GET loses its
// headers and body, while POST gets the key's usual spelling and a parsed body.
test.each([
  [
    { path: '/api/me', method: ' get ', headers: KEY, body: 1 },
    { path: '/api/me', method: 'GET' },
  ],
  [
    { path: NEW_PROJECT, method: 'post', headers: KEY, body: '{}' },
    { path: NEW_PROJECT, method: 'POST', headers: { 'Idempotency-Key': ' k ' }, body: {} },
  ],
  [{ path: NEW_PROJECT, method: 'POST', body: {} }],
  [{ path: NEW_PROJECT, method: 'POST', headers: { 'Idempotency-Key': ' ' }, body: {} }],
  [{ path: NEW_PROJECT, method: 'POST', headers: KEY, body: { name: 'x' } }],
  [{ path: NEW_PROJECT, method: 'POST', headers: KEY, body: [] }],
  [{ path: NEW_PROJECT, method: 'POST', headers: KEY, body: '{' }],
  [{ path: '/api/me?all=1' }],
  [{ path: '/api/me', method: 'DELETE' }],
  [{ path: '/api/projects' }],
])('allowLayerToolEmbedRequest(%j)', (input, allowed?: unknown) => {
  expect(allowLayerToolEmbedRequest(input)).toEqual(allowed)
})

// A header whose value is not text is dropped, but headers that are no plain object refuse the
// whole request.
test.each([
  [
    { path: '/api/x', headers: { a: 'b', c: 1 }, body: [2] },
    { path: '/api/x', headers: { a: 'b' }, body: [2] },
  ],
  [{ path: 'https://elsewhere.example/api/x' }],
  [{ path: '/api/x', method: 7 }],
  [{ path: '/api/x', headers: [] }],
  [{ path: '/api/x', headers: null }],
  ['/api/x'],
  [null],
])('parseEmbedApiRequest(%j)', (input, request?: unknown) => {
  expect(parseEmbedApiRequest(input)).toEqual(request)
})

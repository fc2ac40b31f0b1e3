import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ApplicationWithService, launchWithService } from './with-service'

let running: ApplicationWithService
beforeAll(async () => {
  running = await launchWithService()
})
afterAll(() => running?.close())

test('the window opens on the local page of the signed-in user', async () => {
  const { page } = running.application
  expect(new URL(page.url()).pathname).toBe('/index')
  expect(await page.title()).toBe('OrvantaAI')
})

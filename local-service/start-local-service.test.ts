import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { type LocalService, startLocalService } from './start-local-service'

let folder: string
let service: LocalService

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'orvanta-service-'))
  service = await startLocalService({ folder, apiPort: 0, webPort: 0 })
})

afterEach(async () => {
  await service.close()
  rmSync(folder, { recursive: true, force: true })
})

it('knows only its signed-in users, also after a restart', async () => {
  const [[name, value] = []] = Object.entries(service.control.createSession())
  const cookie = `${name}=${value}`
  expect((await fetch(`${service.apiUrl}/api/me`)).status).toBe(401)

  await service.close()
  service = await startLocalService({ folder, apiPort: 0, webPort: 0 })

  const reply = await fetch(`${service.apiUrl}/api/me`, { headers: { cookie } })
  expect(await reply.json()).toMatchObject({ data: { user: { display_name: '林晓舟' } } })
})

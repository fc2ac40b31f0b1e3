import { randomBytes } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ImageModelProfileInput } from '../../../contract/image-models'
import { sendJson, serve } from '../testing/serve'
import { temporaryFolder } from '../testing/temporary-folder'
import { createImageModels } from './create-image-models'

const KEY = 'sk-0123456789abcdefWXYZ'
const LOCAL = 'http://127.0.0.1:8000'

function openModels(stored?: unknown) {
  const userDataFolder = temporaryFolder()
  const file = join(userDataFolder, 'image-model-profiles.json')
  if (stored !== undefined) writeFileSync(file, JSON.stringify(stored))
  const wakeQueue = vi.fn()
  // This fake randomizes its ciphertext, as real encryption does.
  const encryption = {
    isAvailable: vi.fn(() => true),
    encrypt: (text: string) => Buffer.concat([randomBytes(8), Buffer.from(text).reverse()]),
    decrypt: (bytes: Buffer) => Buffer.from(bytes.subarray(8)).reverse().toString(),
  }
  const restart = () => createImageModels({ userDataFolder, encryption, wakeQueue })
  return {
    models: restart(),
    restart,
    encryption,
    wakeQueue,
    userDataFolder,
    readFile: () => readFileSync(file, 'utf8'),
  }
}

test('a key is stored encrypted, survives saves without one and is sent only to its model', async () => {
  const service = await serve(({ headers }, response) =>
    headers.authorization === `Bearer ${KEY}`
      ? sendJson(response, { data: [' flux ', { id: 'gpt-image-1' }, { id: 'flux' }, 7] })
      : sendJson(response, { error: { message: `Wrong key: ${headers.authorization}` } }, 401),
  )
  const { models, restart, readFile, wakeQueue } = openModels()
  const baseUrl = `${service.origin}/v1/`
  const saved = models.saveProfile({
    name: 'Mine',
    baseUrl,
    setAsDefault: true,
    apiKey: ` ${KEY} `,
  })
  expect(saved).toMatchObject({ hasApiKey: true, apiKeyPreview: 'sk-0****WXYZ', isDefault: true })
  expect(wakeQueue).toHaveBeenCalledOnce()

  const { encryptedApiKey } = models.findProfile(saved.id)!
  const renamed = models.saveProfile({ id: saved.id, name: 'x'.repeat(100), apiKey: ' ' })
  expect(renamed).toMatchObject({ name: 'x'.repeat(80), hasApiKey: true, enabled: true })
  expect(models.saveProfile({ id: saved.id, name: ' ' }).name).toBe(renamed.name)
  expect(restart().findProfile(saved.id)).toMatchObject({ encryptedApiKey })

  expect(await models.listImageModelIds({ id: saved.id })).toEqual({
    models: ['flux', 'gpt-image-1'],
  })
  expect(await models.testImageModelProfile({ id: saved.id })).toMatchObject({
    ok: true,
    status: 200,
  })
  const mistyped = { id: saved.id, apiKey: 'sk-mistyped-and-unused' }
  expect(await models.testImageModelProfile(mistyped)).toMatchObject({ ok: false, status: 401 })
  await expect(models.listImageModelIds(mistyped)).rejects.toThrow('Wrong key: Bearer sk-m****used')
  expect(service.requests.map(({ url }) => url)).toEqual(Array(4).fill('/v1/models'))

  const shown = JSON.stringify([saved, renamed, models.listProfiles(), readFile()])
  expect(shown).not.toContain(KEY)
})

test('without a key store a new key is rejected and nothing is stored', () => {
  const { models, encryption, readFile } = openModels()
  const before = readFile()
  encryption.isAvailable.mockReturnValue(false)
  expect(() => models.saveProfile({ baseUrl: LOCAL, apiKey: KEY })).toThrow('无法加密保存')
  expect(readFile()).toBe(before)
})

test.each<[string, ImageModelProfileInput, string | undefined]>([
  ['http on this machine', { baseUrl: LOCAL }, undefined],
  [
    'any HTTPS URL',
    { baseUrl: 'https://models.example/api', maxConcurrentRequests: 2 ** 40 },
    undefined,
  ],
  ['http elsewhere', { baseUrl: 'http://192.168.1.9:8000' }, '图片模型地址只允许'],
  ['no URL', { name: 'New' }, '图片模型地址只允许'],
  ['a password in its URL', { baseUrl: 'https://:secret@models.example' }, '不能包含用户名或密码'],
  ['a limit of 0', { baseUrl: LOCAL, maxConcurrentRequests: 0 }, '最大并发请求数必须是正整数。'],
  [
    'a limit of 1.5',
    { baseUrl: LOCAL, maxConcurrentRequests: 1.5 },
    '最大并发请求数必须是正整数。',
  ],
  [
    'a limit given as a string',
    { baseUrl: LOCAL, maxConcurrentRequests: '3' as unknown as number },
    '最大并发请求数必须是正整数。',
  ],
])('a new profile with %s', (_, input, error) => {
  const { models } = openModels()
  if (error) expect(() => models.saveProfile(input)).toThrow(error)
  else expect(models.saveProfile(input)).toMatchObject(input)
})

test.each([
  [{ profiles: { mine: { id: 'mine' } } }],
  [{ models: [{ id: 'mine' }] }],
  [{ profiles: [{ name: 'no id' }] }],
])('the profile file %j is set aside before it is replaced', (content) => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { models, userDataFolder } = openModels(content)
  const backup = readdirSync(userDataFolder).find((name) => name.includes('.unreadable-'))!
  expect(JSON.parse(readFileSync(join(userDataFolder, backup), 'utf8'))).toEqual(content)
  expect(models.listProfiles().profiles).toHaveLength(2)
})

test.each([
  ['has an invalid record', '{"profiles":[{"id":"mine"},{"name":"no id"}]}', '.tmp'],
  ['is malformed', '{"profiles":[{"id":', '.unreadable-1970-01-01T00-00-00-000Z'],
])('a profile file that %s stays in place if it cannot be set aside', (_, content, blocked) => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  onTestFinished(() => void vi.useRealTimers())
  const { restart, userDataFolder, readFile } = openModels()
  const path = join(userDataFolder, 'image-model-profiles.json')
  writeFileSync(path, content)
  mkdirSync(path + blocked)
  expect(restart).toThrow()
  expect(readFile()).toBe(content)
})

test('presets come first and return after a restart; legacy records still load', () => {
  const old = {
    id: 'old',
    name: 'Old',
    provider: 'OpenAI Compatible',
    baseUrl: 'https://models.example',
    modelId: 'm',
    encryptedApiKey: Buffer.from('sk-short').toString('base64'),
    apiKeyEncoding: 'base64',
  }
  const { models, restart } = openModels({ profiles: [old, null], defaultProfileId: 'old' })
  expect(models.listProfiles().profiles).toMatchObject([
    { id: 'preset-openai', enabled: false, hasApiKey: false },
    { id: 'preset-gemini', enabled: false, hasApiKey: false },
    { id: 'old', enabled: true, maxConcurrentRequests: 3, apiKeyPreview: 'sk****' },
  ])
  expect(models.findProfile('')).toMatchObject({ id: 'old', enabled: true })

  models.deleteProfile('preset-openai')
  expect(models.deleteProfile('old')).toMatchObject({
    profiles: [{ id: 'preset-gemini' }],
    defaultProfileId: '',
  })
  expect(
    restart()
      .listProfiles()
      .profiles.map(({ id }) => id),
  ).toEqual(['preset-openai', 'preset-gemini'])
})

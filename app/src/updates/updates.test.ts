/*
 * Drives createUpdates from check to restart against a stubbed fetch, a fake platform updater and
 * a temporary folder on disk. The module-level variables hold the policy the fake service returns,
 * the events posted to it and one ordered log of page requests, quit steps and installer calls;
 * beforeEach resets them. A test changes that state, acts on the object that start() returns, and
 * then checks its status, the log or the saved state file. A second start() within a test plays
 * the part of an application restart, because both instances use the same folder.
 */
import { createHash } from 'node:crypto'
import { EventEmitter } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DesktopUpdateState, UpdateRecoveryState } from '../../../contract/updates'
import type { PlatformUpdater } from '../runtime/desktop-runtime'
import { createUpdates } from './create-updates'

const API = 'https://api.example.test'
const FEED = 'https://files.example.test/feed'

let folder: string
/**
 * Page requests, quit steps and installer calls share one list so that a test can assert their
 * order relative to each other.
 */
let calls: string[]
/**
 * Parsed bodies of the posted update events, in order of arrival. A request answered by an
 * override is not recorded.
 */
let events: Record<string, unknown>[]
/**
 * The stub reads this at request time, so a test can change or replace it between two checks.
 */
let decision: Record<string, unknown>
/** Responses that override the fake service's, by path. */
let overriddenResponses: Record<string, () => Response | Promise<Response>>
/**
 * What the fake page answers when it is asked to prepare for the install; 'silence' means that it
 * never answers.
 */
let pageRecovery: UpdateRecoveryState | null | 'silence'

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'updates-'))
  calls = []
  events = []
  overriddenResponses = {}
  pageRecovery = { path: '/agent?project_id=7', createdAt: '2026-01-01T00:00:00Z', brief: '海报' }
  decision = {
    status: 'available',
    feed_url: FEED,
    target_version: '1.3.0',
    release_notes: '更快',
    file_size: 5,
  }
  // The override comes first, so a test can make any endpoint fail. Whatever is neither the feed
  // nor a check counts as an event, and its body must be JSON.
  vi.stubGlobal('fetch', async (url: string | URL, init?: RequestInit) => {
    const { pathname } = new URL(url)
    const override = overriddenResponses[pathname]
    if (override) return override()
    if (pathname === '/feed') return Response.json({ url: `${FEED}/app.zip`, name: '1.3.0' })
    if (pathname.endsWith('/check')) return Response.json({ data: decision, error: null })
    events.push(JSON.parse(String(init?.body)))
    return Response.json({ data: {}, error: null })
  })
})

afterEach(() => {
  // Fake timers and the stubbed fetch are global, so they would leak into the next test if they
  // stayed.
  vi.useRealTimers()
  vi.unstubAllGlobals()
  rmSync(folder, { recursive: true })
})

type Outcome = 'downloaded' | 'check-fails' | 'download-fails' | 'no-update'

/** Emits the same events as the real updaters of both platforms. */
class FakeUpdater extends EventEmitter {
  /**
   * While this is true, verifyDownload returns without looking at the file, so a test needs no
   * package on disk.
   */
  checksSignatures = true
  outcome: Outcome = 'downloaded'
  version = '1.3.0'
  downloadedFile = ''
  feed: unknown

  constructor(readonly platform: 'darwin' | 'win32') {
    super()
  }

  setFeed(feed: unknown) {
    this.feed = feed
  }

  /**
   * On win32 a failed check reaches the caller twice, as an error event and as a rejected promise.
   * On darwin only the event is visible, so the rejection is swallowed here to keep it from being
   * reported as unhandled.
   */
  checkForUpdates() {
    const check = this.emitEvents()
    if (this.platform === 'win32') return check
    check.catch(() => {})
    return undefined
  }

  quitAndInstall() {
    calls.push('quit and install')
  }

  private async emitEvents() {
    // Yielding first makes sure that no event fires before checkForUpdates has returned.
    await Promise.resolve()
    if (this.outcome === 'no-update') return void this.emit('update-not-available')
    if (this.outcome === 'check-fails') {
      const error = new Error('feed unreachable')
      this.emit('error', error)
      throw error
    }
    // The download runs in a later turn of the event loop, so code that awaits the check continues
    // before progress arrives.
    setImmediate(() => {
      // The install test expects 58 in the states, so the reported percentage must be rounded to a
      // whole number.
      this.emit('download-progress', { percent: 57.6 })
      if (this.outcome === 'download-fails') return this.emit('error', new Error('disk full'))
      // The version is the third event argument on darwin but a property of the first on win32,
      // matching what the two update targets read.
      if (this.platform === 'darwin') return this.emit('update-downloaded', {}, '', this.version)
      const { version, downloadedFile } = this
      return this.emit('update-downloaded', { version, downloadedFile })
    })
  }
}

/**
 * Starts an instance at version 1.2.0. Overrides replace whole options, so passing settings also
 * drops the artifact hosts given here. Without an updater the platform is darwin.
 */
function start(
  updater?: FakeUpdater,
  overrides: Partial<Parameters<typeof createUpdates>[0]> = {},
) {
  const states: DesktopUpdateState[] = []
  const updates = createUpdates({
    version: '1.2.0',
    isPackaged: true,
    platform: updater?.platform ?? 'darwin',
    userDataFolder: folder,
    apiBaseUrl: `${API}/v1/`,
    settings: { autoUpdateEnabled: true, updateArtifactHosts: [' Files.example.test ', ''] },
    updater: updater as unknown as PlatformUpdater | undefined,
    // Window 4 is the one being asked; the id lets an answer be matched to its window.
    mainWindow: () => ({
      id: 4,
      push(channel, requestId) {
        calls.push(channel)
        if (pageRecovery === 'silence') return
        const response = { requestId: String(requestId), recovery: pageRecovery }
        // This answer comes from window 5, which was not asked, and must be ignored. If it
        // counted, the recovery state after the restart would be the one for /models.
        updates.settlePreparation(5, { ...response, recovery: { path: '/models', createdAt: '' } })
        // The answer arrives while push is still running, so the request must already be pending
        // when it is pushed.
        updates.settlePreparation(4, response)
      },
    }),
    onStateChange: (state) => states.push(state),
    beforeInstall: async () => void calls.push('quit steps'),
    onInstallFailed: () => void calls.push('cancel quit'),
    ...overrides,
  })
  return { updates, states }
}

/**
 * Polls, because the result of a download arrives through events after the updater's check has
 * resolved.
 */
const settled = (updates: ReturnType<typeof createUpdates>, status: string) =>
  vi.waitFor(() => expect(updates.getState().status).toBe(status))

/**
 * Reads the file rather than an instance, to show what the next start would find.
 */
const saved = () => JSON.parse(readFileSync(join(folder, 'desktop-update-state.json'), 'utf8'))

test.each([
  ['darwin', { url: FEED, serverType: 'json' }],
  ['win32', { url: FEED, provider: 'generic' }],
] as const)('an update on %s installs and resumes on the same page', async (platform, feed) => {
  const updater = new FakeUpdater(platform)
  const before = start(updater)
  expect(await before.updates.checkForPolicy('manual')).toMatchObject({
    status: 'available',
    targetVersion: '1.3.0',
    releaseNotes: '更快',
  })
  // The fragment is not kept: the path handed out after the restart ends at project_id=7.
  await before.updates.startDownload({ resumePath: '/agent?project_id=7#top' })
  await vi.waitFor(() => expect(calls).toContain('quit and install'))

  expect(updater.feed).toEqual(feed)
  expect(before.states.map((state) => state.downloadPercent)).toContain(58)
  expect(before.updates.getState()).toMatchObject({ status: 'installing', downloadPercent: 100 })
  // The page is asked again because the quit steps may take minutes.
  const ask = 'desktop:prepare-update-install'
  expect(calls).toEqual([ask, 'quit steps', ask, 'quit and install'])
  expect(events.map((event) => event.event_type)).toEqual([
    'download_started',
    'downloaded',
    'install_started',
  ])

  // The installer has not run, so there is nothing to resume yet.
  const unchanged = start(updater).updates
  expect(unchanged.consumeResumePath()).toBeUndefined()
  expect(unchanged.consumeRecoveryState()).toBeNull()
  expect(await unchanged.reportSuccessfulRestart()).toBe(false)

  // Running as 1.3.0, the target version, is what marks the install as done. The path is handed
  // out once, so the second call gives undefined.
  const after = start(updater, { version: '1.3.0' }).updates
  expect([after.consumeResumePath(), after.consumeResumePath()]).toEqual([
    '/agent?project_id=7',
    undefined,
  ])
  // A failed report must keep the pending install and its event id, so that the next start sends
  // the same event again and the service can recognize a repeat.
  const { eventId } = saved().pendingInstall
  overriddenResponses['/api/desktop/updates/events'] = () => new Response(null, { status: 503 })
  await expect(after.reportSuccessfulRestart()).rejects.toThrow('更新事件上报失败（503）。')
  // The failed report does not affect the recovery state, which is also handed out just once.
  expect([after.consumeRecoveryState(), after.consumeRecoveryState()]).toEqual([pageRecovery, null])

  overriddenResponses = {}
  expect(await start(updater, { version: '1.3.0' }).updates.reportSuccessfulRestart()).toBe(true)
  expect(events.at(-1)).toMatchObject({ event_type: 'success', event_id: eventId })
  // A successful report removes the pending install, leaving only the installation id and the time
  // of the last check.
  expect(saved()).toEqual({
    installationId: expect.any(String),
    lastCheckAt: expect.any(String),
  })
})

test.each<[string, () => void, string]>([
  [
    'the service fails',
    () => {
      overriddenResponses['/api/desktop/updates/check'] = () => new Response(null, { status: 503 })
    },
    '更新策略检查失败（503）。',
  ],
  ['a version of two numbers', () => (decision.target_version = '1.3'), '目标版本号无效。'],
  [
    'an HTTP feed',
    () => (decision.feed_url = 'http://files.example.test/'),
    '更新 feed必须使用 HTTPS。',
  ],
  [
    'a foreign feed',
    () => (decision.feed_url = 'https://x.test/'),
    '更新 feed来自不受信任的域名。',
  ],
  ['an unknown status', () => (decision.status = 'maybe'), '更新策略返回了未知状态。'],
])('a check ends in an error without an offer: %s', async (_, prepare, errorMessage) => {
  const { updates } = start(new FakeUpdater('darwin'))
  // This check succeeds, so the failing one after it has an offer to withdraw. Keeping the old
  // offer would let a download start from a policy that no longer holds.
  await updates.checkForPolicy('manual')
  prepare()
  expect(await updates.checkForPolicy('manual')).toMatchObject({
    status: 'error',
    targetVersion: null,
    errorMessage,
  })
  await expect(updates.startDownload({ resumePath: '/index' })).rejects.toThrow(
    '当前没有可下载的更新。',
  )
})

test.each<[string, Partial<FakeUpdater>, string, string]>([
  ['the check fails', { outcome: 'check-fails' }, 'DOWNLOAD_START_FAILED', 'feed unreachable'],
  ['the download fails', { outcome: 'download-fails' }, 'AUTO_UPDATER_ERROR', 'disk full'],
  [
    'a required update is gone',
    { outcome: 'no-update' },
    'REQUIRED_UPDATE_NOT_AVAILABLE',
    '强制更新包暂时不可用，请重试或退出客户端。',
  ],
  [
    'another version arrives',
    { version: '1.2.9' },
    'RECOVERY_SAVE_FAILED',
    '下载完成的更新版本与策略版本不一致。',
  ],
  [
    'the package cannot be verified',
    { checksSignatures: false },
    'RECOVERY_SAVE_FAILED',
    '更新包未通过完整性校验，未安装。',
  ],
])('a failed update can be started again: %s', async (_, fault, code, errorMessage) => {
  // A required update stays on offer after a failure, with its target version, which allows the
  // retry below.
  decision.status = 'required'
  const updater = Object.assign(new FakeUpdater('win32'), fault)
  const { updates } = start(updater)
  await updates.checkForPolicy('manual')
  // Whether this rejects is left open; each row is judged by the final state and the last event.
  await updates.startDownload({ resumePath: '/index' }).catch(() => {})
  await settled(updates, 'error')
  expect(updates.getState()).toMatchObject({ required: true, targetVersion: '1.3.0', errorMessage })
  expect(events.at(-1)).toMatchObject({ error_code: code, error_summary: errorMessage })
  // None of these failures may get as far as asking the page or running the quit steps.
  expect(calls).toEqual([])

  // Repairs the same updater, so the retry has to work without another policy check.
  Object.assign(updater, { outcome: 'downloaded', version: '1.3.0', checksSignatures: true })
  await updates.startDownload({ resumePath: '/index' })
  await vi.waitFor(() => expect(calls).toContain('quit and install'))
})

test.each(['throws', 'emits an error'])(
  'an installer that %s cancels the quit steps',
  async (failure) => {
    const updater = new FakeUpdater('darwin')
    const error = new Error('no permission')
    // The installer can fail at once or through a later error event. Both must end in the error
    // state with the quit cancelled, or the application would stay half shut down.
    updater.quitAndInstall = () => {
      if (failure === 'throws') throw error
      setImmediate(() => updater.emit('error', error))
    }
    const { updates } = start(updater)
    await updates.checkForPolicy('manual')
    await updates.startDownload({ resumePath: '/index' })
    await settled(updates, 'error')
    expect(calls.at(-1)).toBe('cancel quit')
  },
)

test('an unsigned package is installed only if its SHA-256 matches the policy', async () => {
  const updater = new FakeUpdater('win32')
  updater.checksSignatures = false
  updater.downloadedFile = join(folder, 'setup.exe')
  // The policy carries the digest of 'good'. The first download finds 'evil' on disk and is
  // refused; the second finds matching content and goes on to the install.
  decision.sha256 = createHash('sha256').update('good').digest('hex')
  const { updates } = start(updater)
  await updates.checkForPolicy('manual')
  writeFileSync(updater.downloadedFile, 'evil')
  await updates.startDownload({ resumePath: '/index' })
  await settled(updates, 'error')
  writeFileSync(updater.downloadedFile, 'good')
  await updates.startDownload({ resumePath: '/index' })
  await vi.waitFor(() => expect(calls).toContain('quit and install'))
})

test('an unresponsive page stops the install before the quit steps', async () => {
  const { updates } = start(new FakeUpdater('darwin'))
  pageRecovery = 'silence'
  await updates.checkForPolicy('manual')
  // setImmediate stays real because the fake updater uses it to deliver the download.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await updates.startDownload({ resumePath: '/index' })
  // This callback is queued behind the updater's, so the download events have been emitted before
  // the clock moves.
  await new Promise((resolve) => setImmediate(resolve))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(updates.getState()).toMatchObject({
    status: 'error',
    downloadPercent: 100,
    errorMessage: '更新前保存当前工作状态超时，请重试。',
  })
  // The page was asked once, and neither the quit steps nor the installer ran.
  expect(calls).toEqual(['desktop:prepare-update-install'])
})

test('a check that ends after the download began changes nothing', async () => {
  const { updates } = start(new FakeUpdater('darwin'))
  await updates.checkForPolicy('manual')
  // The Promise constructor calls its function synchronously, so the real reject replaces this
  // placeholder before it is used.
  let fail = (_: Error) => {}
  const late = new Promise<Response>((_, reject) => {
    fail = reject
  })
  // Holds the second check open until the download has begun. Its failure must then not replace
  // the downloading status with an error.
  overriddenResponses['/api/desktop/updates/check'] = () => late
  const check = updates.checkForPolicy('manual')
  await updates.startDownload({ resumePath: '/index' })
  fail(new Error('offline'))
  expect((await check).status).toBe('downloading')
  await vi.waitFor(() => expect(calls).toContain('quit and install'))
})

test('an empty feed triggers a new policy check instead of a download', async () => {
  const { updates } = start(new FakeUpdater('darwin'))
  await updates.checkForPolicy('manual')
  // A 204 makes validateFeed return false although the policy had offered 1.3.0. The policy is
  // asked again and now answers up_to_date.
  overriddenResponses['/feed'] = () => new Response(null, { status: 204 })
  decision = { status: 'up_to_date' }
  expect(await updates.startDownload({ resumePath: '/index' })).toMatchObject({
    status: 'up_to_date',
    checkReason: 'feed-changed',
  })
})

test('focus triggers a new check only after 15 minutes, even across a restart', async () => {
  // Only Date is faked, so promises run normally while the test sets the age of the last check by
  // hand.
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  const updater = new FakeUpdater('darwin')
  await start(updater).updates.checkForPolicy('manual')
  // The new instance can know the time of the earlier check only from the state file.
  const { updates, states } = start(updater)
  vi.setSystemTime(14 * 60_000)
  await updates.checkIfStale()
  expect(states).toEqual([])
  // The limit is inclusive: at 14 minutes nothing happens, at exactly 15 the check runs.
  vi.setSystemTime(15 * 60_000)
  await updates.checkIfStale()
  expect(states.at(-1)).toMatchObject({ status: 'available', checkReason: 'focus' })
})

test.each<[string, Parameters<typeof start>]>([
  ['no updater', []],
  ['unpackaged', [new FakeUpdater('darwin'), { isPackaged: false }]],
  ['Linux', [new FakeUpdater('darwin'), { platform: 'linux' }]],
  ['not switched on', [new FakeUpdater('darwin'), { settings: { autoUpdateEnabled: false } }]],
])('updates are off: %s', async (_, [updater, overrides]) => {
  const { updates } = start(updater, { apiBaseUrl: 'http://127.0.0.1:5001', ...overrides })
  // A check resolves with the disabled status, whereas a download rejects.
  expect((await updates.checkForPolicy('manual')).status).toBe('disabled')
  await expect(updates.startDownload({ resumePath: '/index' })).rejects.toThrow(
    '当前客户端不支持自动更新。',
  )
})

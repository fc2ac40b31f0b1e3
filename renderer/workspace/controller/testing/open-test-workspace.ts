/*
 * Builds the environment for workspace tests that run without a browser. One function starts the
 * local service and the host and installs the page globals that the desktop bridge finds on
 * import; the other creates a controller with its own query client and returns handles to inspect
 * it. Both register their cleanup with `onTestFinished`, so they have to be called while a test is
 * running.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { environmentManager, QueryClient } from '@tanstack/react-query'
import { onTestFinished, vi } from 'vitest'
import { MemoryRuntime } from '../../../../app/src/runtime/memory/memory-runtime'
import { startHost } from '../../../../app/src/start-host'
import { temporaryFolder } from '../../../../app/src/testing/temporary-folder'
import { startLocalService } from '../../../../local-service/start-local-service'
import { createUnsentWorkStore } from '../../composer/drafts/unsent-work-store'
import type { WorkspaceState, WorkspaceToast } from '../state/workspace-state'
import { createWorkspaceController } from '../workspace-controller'

// Without a window, React Query assumes a server and never polls.
environmentManager.setIsServer(() => false)

/** Starts the local service and a signed-in host, and stubs the page's globals. */
export async function startTestHost() {
  // Port 0 conventionally asks the system for a free port, so the addresses below are read from
  // the started service.
  const service = await startLocalService({ apiPort: 0, webPort: 0 })
  onTestFinished(() => service.close())
  const folder = temporaryFolder()
  const session = JSON.stringify(service.control.createSession())
  // Written before `startHost` runs, so that the session is already on disk when the host starts.
  writeFileSync(join(folder, 'remote-api-cookies.json'), session)

  const runtime = new MemoryRuntime({ folder })
  const environment = {
    ORVANTA_DESKTOP_API_BASE_URL: service.apiUrl,
    ORVANTA_DESKTOP_WEB_BASE_URL: service.webUrl,
  }
  runtime.becomeReady()
  await startHost({ runtime, environment, applicationFolder: '' })

  // With `window` as an alias of the global object, the globals stubbed below can also be reached
  // as its properties.
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('sessionStorage', memoryStorage())
  vi.stubGlobal('localStorage', memoryStorage())
  vi.stubGlobal('runtimePage', {
    url: 'orvanta://app/agent',
    environment: () => undefined,
    invoke: (channel: string, ...args: unknown[]) => runtime.call(channel, args),
    send: (channel: string, payload: unknown) => runtime.send(channel, payload),
    // Returns an unsubscribe function that does nothing: a listener registered here receives no
    // events.
    listen: () => () => {},
  })
  // Imported dynamically, because a static import would be evaluated before the globals above are
  // stubbed.
  await import('../../../../app/src/bridge/desktop-bridge')
  return { service, control: service.control, runtime }
}

/** Starts a workspace controller at the path, without any UI. */
export function openWorkspace(path = '/agent', unsentWork = createUnsentWorkStore('user')) {
  // Plain event targets stand in for the page, so a test can dispatch events on them and change
  // `hidden`.
  const page = {
    document: Object.assign(new EventTarget(), { hidden: false }),
    window: new EventTarget(),
  }
  const visited: string[] = []
  const toastsElsewhere: WorkspaceToast[] = []
  // Without retries, a failing query reports its error at once. The network mode keeps queries
  // from pausing when the environment seems offline.
  const queryClient = new QueryClient({
    defaultOptions: { queries: { retry: false, networkMode: 'always' } },
  })
  const controller = createWorkspaceController({
    queryClient,
    unsentWork,
    page,
    showToastElsewhere: (toast) => toastsElsewhere.push(toast),
  })
  const open = (target: string) =>
    controller.start(target, (created) => {
      // Records the path before visiting it, so `visited` lists the created paths in order.
      visited.push(created)
      controller.visit(created)
    })
  open(path)
  onTestFinished(() => {
    controller.stop()
    queryClient.clear()
  })
  const { store, operations } = controller
  return {
    controller,
    /** Returns to the workspace after `controller.stop()`. */
    open,
    operations,
    page,
    visited,
    toastsElsewhere,
    unsentWork,
    queryClient,
    state: store.getState,
    // Checks every 10 ms until the callback returns a truthy value, and rejects after 20 seconds.
    // The state is read again for the result, so it may be newer than the one that passed.
    async until(reached: (state: WorkspaceState) => unknown): Promise<WorkspaceState> {
      await vi.waitUntil(() => reached(store.getState()), { timeout: 20_000, interval: 10 })
      return store.getState()
    },
  }
}

function memoryStorage(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> {
  const entries = new Map<string, string>()
  return {
    // A missing key gives null, as in the browser's storage, while a stored empty string is
    // returned as it is.
    getItem: (key) => entries.get(key) ?? null,
    setItem: (key, value) => void entries.set(key, value),
    removeItem: (key) => void entries.delete(key),
  }
}

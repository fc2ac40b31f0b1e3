import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type LocalService, startLocalService } from '../../local-service/start-local-service'
import { type Application, type LaunchOptions, launchApplication } from './launch-application'

export interface ServiceOptions extends Omit<LaunchOptions, 'apiUrl' | 'webUrl' | 'cookies'> {
  /** Starts with a session for the demo account. Defaults to true. */
  signedIn?: boolean
  /** Prepares the service before the application starts. */
  prepare?(service: LocalService): void | Promise<void>
}

export interface ApplicationWithService {
  service: LocalService
  application: Application
  /** Stops the application and the service, and deletes their temporary folders. */
  close(): Promise<void>
}

/** Starts a fresh local service in this process, then the application against it. */
export async function launchWithService({
  signedIn = true,
  prepare,
  ...options
}: ServiceOptions = {}): Promise<ApplicationWithService> {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-service-'))
  const service = await startLocalService({ folder, apiPort: 0, webPort: 0 })
  const stopService = async () => {
    await service.close()
    rmSync(folder, { recursive: true, force: true })
  }
  try {
    await prepare?.(service)
    const application = await launchApplication({
      apiUrl: service.apiUrl,
      webUrl: service.webUrl,
      ...(signedIn ? { cookies: service.control.createSession() } : {}),
      ...options,
    })
    return {
      service,
      application,
      async close() {
        await application.close()
        await stopService()
      },
    }
  } catch (error) {
    await stopService()
    throw error
  }
}

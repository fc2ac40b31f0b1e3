import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type LocalService, startLocalService } from '../local-service/start-local-service'
import { type Application, type LaunchOptions, launchApplication } from './launch-application'

export interface ServiceOptions extends Omit<LaunchOptions, 'apiUrl' | 'webUrl' | 'cookies'> {
  /** By default the application finds the session of the service's user. */
  signedIn?: boolean
  /** Prepares the service before the application starts. */
  prepare?(service: LocalService): void | Promise<void>
}

export interface ApplicationWithService {
  service: LocalService
  application: Application
  /** Ends both and removes their folders. */
  close(): Promise<void>
}

/** Starts a service of its own in this process and the application on it. */
export async function launchWithService({
  signedIn = true,
  prepare,
  ...options
}: ServiceOptions = {}): Promise<ApplicationWithService> {
  const folder = mkdtempSync(join(tmpdir(), 'orvanta-service-'))
  const service = await startLocalService({ folder, apiPort: 0, webPort: 0 })
  const endService = async () => {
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
        await endService()
      },
    }
  } catch (error) {
    await endService()
    throw error
  }
}

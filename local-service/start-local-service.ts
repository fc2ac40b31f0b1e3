import { join } from 'node:path'
import { accountRoutes } from './accounts/account-routes'
import { ensureDemoAccount } from './accounts/demo-account'
import { answerRequests } from './answer-requests'
import { type Control, createControl } from './control/control'
import { createFaults } from './control/faults'
import { createRequestLog } from './control/request-log'
import { listen } from './http/listen'
import { rememberAnswersIn } from './http/remembered-answers'
import { projectRoutes } from './projects/project-routes'
import { openRecords, saveRecords } from './records/records'

export interface LocalServiceOptions {
  /** Where the records are kept; a start with the same folder goes on where the last one ended. */
  folder: string
  /** 0 takes any free port. */
  apiPort?: number
  webPort?: number
  /** Moves every workflow on by itself every few seconds. */
  automatic?: boolean
}

export interface LocalService {
  apiUrl: string
  webUrl: string
  control: Control
  close(): Promise<void>
}

/** Starts the stand-in of the design service on the loopback address. */
export async function startLocalService({
  folder,
  apiPort = 5001,
  webPort = 5173,
}: LocalServiceOptions): Promise<LocalService> {
  const records = openRecords(folder)
  ensureDemoAccount(records)
  saveRecords(records)
  const log = createRequestLog()
  const faults = createFaults()
  const routes = [...accountRoutes(records), ...projectRoutes(records)]
  const answerOnce = rememberAnswersIn(join(folder, 'answers'))
  const onRequest = answerRequests({ routes, records, log, faults, answerOnce })

  const api = await listen(apiPort, onRequest)
  const web = await listen(webPort, onRequest).catch(async (failure) => {
    await api.close()
    throw failure
  })

  return {
    apiUrl: api.url,
    webUrl: web.url,
    control: createControl(records, log, faults),
    async close() {
      await Promise.all([api.close(), web.close()])
      saveRecords(records)
    },
  }
}

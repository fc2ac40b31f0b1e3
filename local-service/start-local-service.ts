import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { accountRoutes } from './accounts/account-routes'
import { ensureDemoAccount } from './accounts/demo-account'
import { answerRequests } from './answer-requests'
import { assetRoutes } from './assets/asset-routes'
import { type Control, createControl } from './control/control'
import { controlRoutes } from './control/control-routes'
import { createFaults } from './control/faults'
import { createRequestLog } from './control/request-log'
import { designersAt } from './designers/designer'
import { designerRoutes } from './designers/designer-routes'
import { fontRoutes } from './fonts/font-routes'
import { listen } from './http/listen'
import { rememberAnswersIn } from './http/remembered-answers'
import { imageModelRoutes } from './image-model/image-model-routes'
import { layerRoutes } from './layers/layer-routes'
import { drawPicture } from './pictures/draw-picture'
import { projectRoutes } from './projects/project-routes'
import { openRecords, saveRecords } from './records/records'
import type { ServiceContext } from './records/service-context'
import { usualSettings } from './records/settings'
import { staticPictureRoutes } from './static-pictures/static-picture-routes'
import { updateRoutes } from './updates/update-routes'
import { pictureFinder } from './variants/find-picture'
import { keepDrawnPictures } from './variants/variant-picture'
import { variantRoutes } from './variants/variant-routes'
import { webPages } from './web-pages/web-pages'
import { runByItself } from './workflow/run-by-itself'
import { workflowRoutes } from './workflow/workflow-routes'

export interface LocalServiceOptions {
  /**
   * Where the records are kept; a start with the same folder goes on where the last one ended.
   * Without it they are gone when the service closes.
   */
  folder?: string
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
  folder: keptFolder,
  apiPort = 5001,
  webPort = 5173,
  automatic = false,
}: LocalServiceOptions): Promise<LocalService> {
  const api = await listen(apiPort)
  const web = await listen(webPort).catch(async (failure) => {
    await api.close()
    throw failure
  })

  const folder = keptFolder ?? mkdtempSync(join(tmpdir(), 'orvanta-service-'))
  const records = openRecords(folder)
  const settings = usualSettings()
  const context: ServiceContext = {
    folder,
    records,
    settings,
    designers: designersAt(api.url),
    now: () => new Date(),
  }
  ensureDemoAccount(records)
  saveRecords(records)

  const log = createRequestLog()
  const faults = createFaults()
  const readPicture = keepDrawnPictures(folder, drawPicture)
  const layers = layerRoutes({
    folder,
    projects: records.projects,
    findPicture: pictureFinder(context, readPicture),
    automatic,
  })
  const control = createControl(context, log, faults, layers)
  const routes = [
    ...accountRoutes(records),
    ...designerRoutes(context),
    ...projectRoutes(context),
    ...workflowRoutes(context, layers),
    ...assetRoutes(context),
    ...variantRoutes(context, readPicture),
    ...layers.routes,
    ...updateRoutes(settings),
    ...imageModelRoutes(drawPicture, api.url),
    ...webPages(records),
    ...staticPictureRoutes,
    ...fontRoutes(),
    ...controlRoutes(control),
  ]
  const answerOnce = rememberAnswersIn(join(folder, 'answers'))
  const onRequest = answerRequests({ routes, records, log, faults, answerOnce })
  api.answerWith(onRequest)
  web.answerWith(onRequest)
  const stopRunning = automatic ? runByItself(context) : () => {}

  return {
    apiUrl: api.url,
    webUrl: web.url,
    control,
    async close() {
      stopRunning()
      await Promise.all([api.close(), web.close()])
      saveRecords(records)
      if (!keptFolder) rmSync(folder, { recursive: true, force: true })
    },
  }
}

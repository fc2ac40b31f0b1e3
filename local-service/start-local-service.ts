/*
 * Assembles the service from its records, routes and control object, and ties its lifetime to two
 * servers. The servers are listening before anything else is built, because the API address goes
 * into the designers and the image model routes. Records, settings, log and faults are created
 * once and handed to the parts that need them, so the control object and the HTTP routes work on
 * the same state. Closing reverses the start and saves the records last of all, before any
 * clean-up.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { accountRoutes } from './accounts/account-routes'
import { ensureDemoAccount } from './accounts/demo-account'
import { assetRoutes } from './assets/asset-routes'
import { type Control, createControl } from './control/control'
import { controlRoutes } from './control/control-routes'
import { createFaults } from './control/faults'
import { createRequestLog } from './control/request-log'
import { designersAt } from './designers/designer'
import { designerRoutes } from './designers/designer-routes'
import { fontRoutes } from './fonts/font-routes'
import { createIdempotencyCache } from './http/idempotency-cache'
import { listenOnPorts, type ServiceServers } from './http/listen'
import { imageModelRoutes } from './image-model/image-model-routes'
import { drawImage } from './images/draw-image'
import { createLayerService } from './layers/layer-routes'
import { projectRoutes } from './projects/project-routes'
import { openRecords, saveRecords } from './records/records'
import type { ServiceContext } from './records/service-context'
import { defaultSettings } from './records/settings'
import { createRequestListener } from './request-listener'
import { staticImageRoutes } from './static-images/static-image-routes'
import { updateRoutes } from './updates/update-routes'
import { createSourceImageFinder } from './variants/find-source-image'
import { createVariantImageCache } from './variants/variant-image'
import { variantRoutes } from './variants/variant-routes'
import { webPages } from './web-pages/web-pages'
import { startAutoAdvance } from './workflow/auto-advance'
import { workflowRoutes } from './workflow/workflow-routes'

export interface LocalServiceOptions {
  /** The data folder, which persists across restarts. Defaults to a temporary folder. */
  folder?: string
  /** 0 takes any free port. */
  apiPort?: number
  /**
   * 0 works here as for apiPort; the port actually taken shows up in webUrl.
   */
  webPort?: number
  /** Advances every workflow automatically every few seconds. */
  automatic?: boolean
}

export interface LocalService {
  apiUrl: string
  webUrl: string
  /**
   * Gives code in the same process direct access to the object that the control routes expose over
   * HTTP.
   */
  control: Control
  close(): Promise<void>
}

/** Starts the stand-in of the design service on the loopback address. */
export async function startLocalService({
  apiPort = 5001,
  webPort = 5173,
  ...options
}: LocalServiceOptions): Promise<LocalService> {
  // With port 0 the real port is known only once the server listens, hence the await before the
  // service is built.
  return serveLocalService(await listenOnPorts(apiPort, webPort), options)
}

/** Runs the service on servers that are already listening. */
export function serveLocalService(
  { api, web }: ServiceServers,
  {
    folder: persistentFolder,
    automatic = false,
  }: Pick<LocalServiceOptions, 'folder' | 'automatic'>,
): LocalService {
  // A temporary folder is made only when the caller names none, and close deletes it under the
  // same condition.
  const folder = persistentFolder ?? mkdtempSync(join(tmpdir(), 'orvanta-service-'))
  const records = openRecords(folder)
  const settings = defaultSettings()
  const context: ServiceContext = {
    folder,
    records,
    settings,
    designers: designersAt(api.url),
    // A function rather than a stored date, so each reader gets the current time and not the time
    // of the start.
    now: () => new Date(),
  }
  // Runs before the first save, so the folder holds the demo account from the start and not just
  // after a clean close.
  ensureDemoAccount(records)
  saveRecords(records)

  const log = createRequestLog()
  const faults = createFaults()
  // The layer service and the variant routes share this reader, so both go through one cache.
  const readImage = createVariantImageCache(folder, drawImage)
  const layers = createLayerService({
    folder,
    projects: records.projects,
    findSourceImage: createSourceImageFinder(context, readImage),
    automatic,
  })
  // Needs the layer service, and is itself needed by the control routes, which fixes the order of
  // these steps.
  const control = createControl(context, log, faults, layers)
  const routes = [
    ...accountRoutes(records),
    ...designerRoutes(context),
    ...projectRoutes(context),
    ...workflowRoutes(context, layers),
    ...assetRoutes(context),
    ...variantRoutes(context, readImage),
    ...layers.routes,
    ...updateRoutes(settings),
    ...imageModelRoutes(drawImage, records.drawnImages, api.url),
    ...webPages(records),
    ...staticImageRoutes,
    ...fontRoutes(),
    ...controlRoutes(control),
  ]
  // Kept inside the data folder, so a repeated key still finds its earlier answer after a restart
  // on the same folder.
  const runOnce = createIdempotencyCache(join(folder, 'answers'))
  const onRequest = createRequestListener({ routes, records, log, faults, runOnce })
  // Both ports get the same listener, so pages and API calls are answered on either one.
  api.setListener(onRequest)
  web.setListener(onRequest)
  // The empty function lets close call it without asking whether automatic mode was on.
  const stopAutoAdvance = automatic ? startAutoAdvance(context) : () => {}

  return {
    apiUrl: api.url,
    webUrl: web.url,
    control,
    // The order matters. Automatic steps stop first, then both servers finish closing, and only
    // then are the records saved, so changes made by the last requests are included. A folder
    // given by the caller is left in place.
    async close() {
      stopAutoAdvance()
      await Promise.all([api.close(), web.close()])
      saveRecords(records)
      if (!persistentFolder) rmSync(folder, { recursive: true, force: true })
    },
  }
}

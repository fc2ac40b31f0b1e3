import type { LayerDocument } from '../../contract/layer-document'
import { publicAccount } from '../accounts/account'
import { DEMO_ACCOUNT_ID } from '../accounts/demo-account'
import { sessionCookies, startSession } from '../accounts/sessions'
import { issueSignInToken } from '../accounts/sign-in-token'
import { HttpError, notFound } from '../http/http-error'
import type { LayerService } from '../layers/layer-routes'
import type { LayerDocumentSeed } from '../layers/seed-document'
import { isActive } from '../projects/job'
import { newLayerEditProject } from '../projects/new-project'
import { type Runtime, runtimeOf } from '../projects/present-project'
import type { ProjectRecord } from '../projects/project-record'
import { saveRecords } from '../records/records'
import type { ServiceContext } from '../records/service-context'
import { serviceTime } from '../records/service-time'
import type { Capabilities, Settings } from '../records/settings'
import { linkWithToken } from '../web-pages/desktop-sign-in-page'
import { endJob, type JobEnding } from '../workflow/end-job'
import { stepWorkflow } from '../workflow/steps'
import type { Drop, Failure, Faults } from './faults'
import type { LoggedRequest, RequestLog, RequestPattern } from './request-log'
import { type ProjectSeed, seedProject } from './seed-project'

/** Lets tests set up and inspect the service. */
export interface Control {
  /** Cookies, name to value, of the signed-in demo account. */
  createSession(): Record<string, string>
  /** Completes the sign-in for the URL that the client opened. Returns the deep link. */
  completeSignIn(loginUrl: string): string
  changeUser(changes: { display_name?: string; is_vip?: boolean; role?: 'user' | 'admin' }): void

  /** The requests received since the last `clearRequests`, oldest first. */
  requests(pattern?: RequestPattern): LoggedRequest[]
  clearRequests(): void
  /** Each injected fault applies to the next matching request only. */
  failNext(failure: Failure): void
  dropNext(drop: Drop): void
  /**
   * Handles the next matching request but holds its response until the returned function is called.
   */
  holdNext(pattern: RequestPattern): () => void

  seedProject(seed: ProjectSeed): Runtime
  deleteProject(projectId: string): void
  /** Advances the project's job by one step. */
  step(projectId: string): Runtime
  /** Steps until the job waits for the user or has ended. */
  finish(projectId: string): Runtime
  endJob(projectId: string, ending: JobEnding): Runtime

  /** Creates a document of the demo account, in a layer-edit project of its own. */
  seedLayerDocument(seed?: LayerDocumentSeed): Promise<LayerDocument>
  /** Advances a layer document's separation by one step. */
  stepSeparation: LayerService['stepSeparation']
  failSeparation: LayerService['failSeparation']
  /** Gives the next separation result, seeded or requested, the flaws of real recognition. */
  spoilNextSeparation: LayerService['spoilNextSeparation']
  expireNextSourceApplication: LayerService['expireNextSourceApplication']

  change(
    settings: Partial<Omit<Settings, 'capabilities'>> & { capabilities?: Partial<Capabilities> },
  ): void
}

export function createControl(
  context: ServiceContext,
  log: RequestLog,
  faults: Faults,
  {
    seedDocument,
    stepSeparation,
    failSeparation,
    spoilNextSeparation,
    expireNextSourceApplication,
  }: LayerService,
): Control {
  const { records, settings } = context

  return {
    createSession() {
      const { cookieValue } = startSession(records, DEMO_ACCOUNT_ID)
      saveRecords(records)
      return sessionCookies(cookieValue)
    },
    completeSignIn(loginUrl) {
      const desktopPage = new URL(new URL(loginUrl).searchParams.get('redirect') ?? '', loginUrl)
      const link = linkWithToken(desktopPage.searchParams.get('redirect'), () =>
        issueSignInToken(records, DEMO_ACCOUNT_ID),
      )
      if (!link)
        throw new HttpError(400, 'LINK_INVALID', `${loginUrl} has no deep link to redirect to.`)
      saveRecords(records)
      return link
    },
    changeUser(changes) {
      const account = records.accounts.get(DEMO_ACCOUNT_ID)!
      const { display_name, is_vip, role } = { ...publicAccount(account), ...changes }
      records.accounts.put({ ...account, displayName: display_name, isVip: is_vip, role })
      saveRecords(records)
    },
    requests: log.list,
    clearRequests: log.clear,
    failNext: faults.failNext,
    dropNext: faults.dropNext,
    holdNext: faults.holdNext,
    seedProject: (seed) => saveAndPresent(seedProject(context, DEMO_ACCOUNT_ID, seed)),
    deleteProject(projectId) {
      records.projects.remove(projectId)
      saveRecords(records)
    },
    step: (projectId) => updateProject(projectId, (record) => stepWorkflow(context, record)),
    finish: (projectId) =>
      updateProject(projectId, (record) => {
        while (isActive(record.job)) stepWorkflow(context, record)
      }),
    endJob: (projectId, ending) => updateProject(projectId, (record) => endJob(record, ending)),
    async seedLayerDocument(seed = {}) {
      const project = records.projects.put(newLayerEditProject(context, DEMO_ACCOUNT_ID))
      const document = await seedDocument({ ownerId: DEMO_ACCOUNT_ID, projectId: project.id }, seed)
      saveRecords(records)
      return document
    },
    stepSeparation,
    failSeparation,
    spoilNextSeparation,
    expireNextSourceApplication,
    change({ capabilities, ...others }) {
      Object.assign(settings, others)
      Object.assign(settings.capabilities, capabilities)
    },
  }

  function updateProject(projectId: string, change: (record: ProjectRecord) => void): Runtime {
    const record = records.projects.get(projectId)
    if (!record) throw notFound(`project ${projectId}`)
    change(record)
    record.project.updated_at = serviceTime(context.now())
    return saveAndPresent(records.projects.put(record))
  }

  function saveAndPresent(record: ProjectRecord): Runtime {
    saveRecords(records)
    // The runtime is cloned so that later steps don't mutate the returned value.
    return structuredClone(runtimeOf(record, context))
  }
}

import { publicAccount } from '../accounts/account'
import { DEMO_ACCOUNT_ID } from '../accounts/demo-account'
import { sessionCookies, startSession } from '../accounts/sessions'
import { issueSignInToken } from '../accounts/sign-in-token'
import { notFound, Refusal } from '../http/refusal'
import type { LayerService } from '../layers/layer-routes'
import { isActive } from '../projects/job'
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
import type { CallPattern, LoggedRequest, RequestLog } from './request-log'
import { type ProjectSeed, seedProject } from './seed-project'

/** How tests arrange the service and look into it. */
export interface Control {
  /** Cookies, name to value, of the signed-in demo account. */
  createSession(): Record<string, string>
  /** Signs in at the address that the client has opened in the browser; gives the way back. */
  completeSignIn(loginUrl: string): string
  changeUser(changes: { display_name?: string; is_vip?: boolean; role?: 'user' | 'admin' }): void

  /** The calls received since the last `clearRequests`, oldest first. */
  requests(pattern?: CallPattern): LoggedRequest[]
  clearRequests(): void
  /** Each of these serves one call. */
  failNext(failure: Failure): void
  dropNext(drop: Drop): void
  /** The next such call is worked on, but its answer waits for the returned function. */
  holdNext(pattern: CallPattern): () => void

  seedProject(seed: ProjectSeed): Runtime
  /** Moves the project's job on by one step. */
  step(projectId: string): Runtime
  /** Steps until the job waits for the user or has ended. */
  finish(projectId: string): Runtime
  endJob(projectId: string, ending: JobEnding): Runtime

  /** Moves a layer document's separation on by one step, or lets it fail. */
  stepSeparation: LayerService['stepSeparation']
  failSeparation: LayerService['failSeparation']

  change(
    settings: Partial<Omit<Settings, 'capabilities'>> & { capabilities?: Partial<Capabilities> },
  ): void
}

export function createControl(
  context: ServiceContext,
  log: RequestLog,
  faults: Faults,
  { stepSeparation, failSeparation }: LayerService,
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
      if (!link) throw new Refusal(400, 'LINK_INVALID', `${loginUrl} names no way back.`)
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
    seedProject: (seed) => kept(seedProject(context, DEMO_ACCOUNT_ID, seed)),
    step: (projectId) => changed(projectId, (record) => stepWorkflow(context, record)),
    finish: (projectId) =>
      changed(projectId, (record) => {
        while (isActive(record.job)) stepWorkflow(context, record)
      }),
    endJob: (projectId, ending) => changed(projectId, (record) => endJob(record, ending)),
    stepSeparation,
    failSeparation,
    change({ capabilities, ...others }) {
      Object.assign(settings, others)
      Object.assign(settings.capabilities, capabilities)
    },
  }

  function changed(projectId: string, change: (record: ProjectRecord) => void): Runtime {
    const record = records.projects.get(projectId)
    if (!record) throw notFound(`project ${projectId}`)
    change(record)
    record.project.updated_at = serviceTime(context.now())
    return kept(records.projects.put(record))
  }

  function kept(record: ProjectRecord): Runtime {
    saveRecords(records)
    // A copy, as a client gets it: later steps don't change it.
    return structuredClone(runtimeOf(record, context))
  }
}

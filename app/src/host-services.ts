import type { DesktopApiRequest, DesktopApiResponse } from '../../contract/api'
import type { ImageDataUrlPayload } from '../../contract/assets'
import type {
  ImageModelIdList,
  ImageModelProfile,
  ImageModelProfileInput,
  ImageModelProfileList,
  ImageModelProfileTestResult,
} from '../../contract/image-models'
import type {
  LocalGeneration,
  LocalImageJobAction,
  LocalImageJobResult,
  LocalImageJobVerb,
  LocalImageRequest,
} from '../../contract/local-images'
import type {
  DesktopUpdateState,
  UpdateRecoveryState,
  UpdateStartRequest,
} from '../../contract/updates'

import type { ImageModelProfileRecord } from './schemas/image-model-profile'

// The interfaces between the host's services. Services are passed to each other, never imported.

/** The design service, called with the session's cookies. */
export interface RemoteService {
  apiBaseUrl(): string
  request(request: DesktopApiRequest): Promise<DesktopApiResponse>
  imageToDataUrl(url: string): Promise<ImageDataUrlPayload>
}

export interface ImageModels {
  listProfiles(): ImageModelProfileList
  saveProfile(input: ImageModelProfileInput): ImageModelProfile
  deleteProfile(profileId: string): ImageModelProfileList
  setDefaultProfile(profileId: string): ImageModelProfileList
  testImageModelProfile(input: ImageModelProfileInput): Promise<ImageModelProfileTestResult>
  listImageModelIds(input: ImageModelProfileInput): Promise<ImageModelIdList>
  /** The stored record with `enabled` resolved. An empty id selects the default profile. */
  findProfile(
    profileId: string | undefined,
  ): (ImageModelProfileRecord & { enabled: boolean }) | undefined
  readApiKey(profile: ImageModelProfileRecord): string
}

export interface LocalImageService {
  action<Verb extends LocalImageJobVerb>(
    verb: Verb,
    input?: unknown,
  ): Promise<LocalImageJobAction[Verb]['result']>
  generate(request: LocalImageRequest, kind?: 'revision'): Promise<LocalImageJobResult>
  listLocalGenerations(projectId: string): { items: LocalGeneration[] }
  /** The image's file, if both its record and the file exist. */
  imageFile(generationId: string): { filePath: string; fileName: string } | undefined
  refresh(): Promise<void>
  logout(): void
  /** Starts any queued items that can run now. */
  wakeQueue(): void
  /** Stops dispatching and waits for running model requests, at most 310 s. */
  drain(): Promise<void>
  /** Undoes `drain` when the quit is canceled. */
  resumeDispatch(): void
}

export interface DesktopUpdateService {
  getState(): DesktopUpdateState
  checkForPolicy(reason: 'manual'): Promise<DesktopUpdateState>
  startDownload(request: UpdateStartRequest): Promise<DesktopUpdateState>
  consumeRecoveryState(): UpdateRecoveryState | null
  consumeResumePath(): string | undefined
  checkIfStale(): Promise<unknown>
  reportSuccessfulRestart(): Promise<unknown>
  startScheduledChecks(): void
  stopScheduledChecks(): void
  /** Delivers a page's response to the request for its recovery state. */
  settlePreparation(windowId: number | undefined, response: unknown): void
}

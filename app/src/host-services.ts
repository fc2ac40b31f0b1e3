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
  UpdatePreparationReply,
  UpdateRecoveryState,
  UpdateStartRequest,
} from '../../contract/updates'

// What the host's services offer each other, its start-up and its channel handlers. Each service
// gets the others passed in; none imports another.

/** The design service, reached with the session's cookies. */
export interface RemoteService {
  apiBaseUrl(): string
  request(request: DesktopApiRequest): Promise<DesktopApiResponse>
  imageToDataUrl(url: string): Promise<ImageDataUrlPayload>
}

/** A stored profile; the key is kept encrypted. */
export interface ImageModelProfileRecord {
  id: string
  name: string
  provider: string
  baseUrl: string
  modelId: string
  maxConcurrentRequests?: number
  /** Absent in old records: enabled exactly when it is the default profile. */
  enabled?: boolean
  supportsSequentialImageGeneration?: boolean
  parseAutoSizeFromImagePlan?: boolean
  sendAutoAspectResolutionAsSize?: boolean
  encryptedApiKey: string
  apiKeyEncoding: 'safeStorage' | 'base64' | ''
  createdAt: string
  updatedAt: string
}

export interface ImageModels {
  listProfiles(): ImageModelProfileList
  saveProfile(input: ImageModelProfileInput): ImageModelProfile
  deleteProfile(profileId: string): ImageModelProfileList
  setDefaultProfile(profileId: string): ImageModelProfileList
  testImageModelProfile(input: ImageModelProfileInput): Promise<ImageModelProfileTestResult>
  listImageModelIds(input: ImageModelProfileInput): Promise<ImageModelIdList>
  /** The stored record with `enabled` settled; an empty id means the default profile. */
  findProfile(
    profileId: string | undefined,
  ): (ImageModelProfileRecord & { enabled: boolean }) | undefined
  readApiKey(profile: ImageModelProfileRecord): string
}

export interface LocalImages {
  action<Verb extends LocalImageJobVerb>(
    verb: Verb,
    input: LocalImageJobAction[Verb]['input'],
  ): Promise<LocalImageJobAction[Verb]['result']>
  generate(request: LocalImageRequest, kind?: 'revision'): Promise<LocalImageJobResult>
  listLocalGenerations(projectId: string): { items: LocalGeneration[] }
  /** The image's file when its record exists and the file still does. */
  imageFile(generationId: string): { filePath: string; fileName: string } | undefined
  refresh(): Promise<void>
  logout(): void
  /** Lets the queue start whatever may start now. */
  wakeQueue(): void
  /** Stops dispatching and waits for running model requests, at most 310 s. */
  drain(): Promise<void>
  /** Dispatches again after a drain whose quit was called off. */
  goOn(): void
}

export interface Updates {
  getState(): DesktopUpdateState
  checkForPolicy(reason: 'manual'): Promise<DesktopUpdateState>
  startDownload(request: UpdateStartRequest): Promise<DesktopUpdateState>
  consumeRecoveryState(): UpdateRecoveryState | null
  consumeResumePath(): string | undefined
  checkIfStale(): Promise<unknown>
  reportSuccessfulRestart(): Promise<unknown>
  startScheduledChecks(): void
  stopScheduledChecks(): void
  /** A page's answer to the request for its recovery state. */
  settlePreparation(windowId: number | undefined, reply: UpdatePreparationReply): void
}

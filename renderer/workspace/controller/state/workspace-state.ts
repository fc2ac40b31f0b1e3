import type { ImageModelProfile } from '../../../../contract/image-models'
import type { LocalGeneration, LocalImageJob } from '../../../../contract/local-images'
import type { ConversationMessage } from '../../../api/records/conversation-message'
import type { Designer } from '../../../api/records/designer'
import type { RoutingEvaluation } from '../../../api/records/designer-routing'
import type { GenerationCapabilities } from '../../../api/records/generation-capabilities'
import type { ImageCount, ImageSpec } from '../../../api/records/image-spec'
import type { Project } from '../../../api/records/project'
import type { ProjectAsset } from '../../../api/records/project-asset'
import type { WorkflowJob } from '../../../api/records/workflow-job'
import type { ProjectDraft } from '../../composer/drafts/unsent-work'
import type { ModelChoice } from '../../composer/models/model-choice'
import type { RuntimeMessage } from '../../conversation/create-local-message'

/** The state of the workspace page. Components read it through `selectors/`. */
export interface WorkspaceState extends ProjectDraft {
  /** The open project, which may still be loading; `NEW_BRIEF` for a new brief. */
  readonly projectId: string
  readonly runtime: RuntimeState
  /** Client-only conversation state by project id, including `NEW_BRIEF`. */
  readonly conversations: Readonly<Record<string, LocalConversation>>
  readonly requests: readonly PendingRequest[]

  readonly designers: readonly Designer[]
  /** `undefined` until the service has responded. */
  readonly capabilities: GenerationCapabilities | undefined
  /** `undefined` until the host has responded. */
  readonly modelProfiles: readonly ImageModelProfile[] | undefined
  readonly apiBaseUrl: string
  /** The service's clock minus this machine's, in milliseconds. */
  readonly clockOffset: number
  readonly projectAssets: readonly ProjectAsset[]
  readonly localJobs: readonly LocalImageJob[]
  /** The local generations, oldest first. */
  readonly localImages: readonly LocalGeneration[]
  /** Local generations being submitted to the host, by this page or an earlier one. */
  readonly localSubmissions: readonly LocalSubmission[]

  /** The designer selected for a new brief. */
  readonly designerId: string
  readonly modelChoice: ModelChoice
  readonly imageSpec: ImageSpec
  /** The raw text of the size fields. */
  readonly widthInput: string
  readonly heightInput: string
  /** The user has picked a spec; until then it comes from the designer or the project. */
  readonly imageSpecTouched: boolean
  /** The project that `imageSpec` was last taken from. */
  readonly imageSpecProjectId: string
  readonly imageCount: ImageCount
  readonly lastManualCount: number
  readonly unsupported4kNotice: boolean

  readonly toast: WorkspaceToast | undefined

  /** The project record that the image spec, count and prompts were last synced from. */
  readonly appliedProject: Project | undefined
  /** Keeps the first project response from overwriting state restored after an update. */
  readonly restored: boolean
  /**
   * The composer holds the home page's draft. It is sent automatically once the designers have
   * loaded, unless the user has changed it.
   */
  readonly shouldSendDraft: boolean
  /** The last local generation that was reported to the service. */
  readonly generationReport?: { readonly jobId: string; readonly failed: boolean }
}

/** The latest workflow runtime and the state of its query. */
export interface RuntimeState {
  readonly project: Project | undefined
  readonly job: WorkflowJob | undefined
  /** The time of the last response, in epoch milliseconds; 0 before the first one. */
  readonly receivedAt: number
  readonly fetching: boolean
  /** The last fetch failed; the earlier data is kept. */
  readonly failed: boolean
}

/**
 * Conversation state that exists only in the client. It is kept per project, so that a late
 * response cannot affect another project.
 */
export interface LocalConversation {
  /** The user's message, shown optimistically until the response arrives. */
  readonly pendingMessage?: RuntimeMessage
  readonly waitingMessage?: ConversationMessage
  readonly runtimeMessages: readonly RuntimeMessage[]
  readonly insufficientCredits: boolean
  readonly regenerationMarker?: PromptRegenerationMarker
  readonly promptRegenerationPendingKey?: string
  /** Why the last revision failed; cleared when the next one is sent. */
  readonly revisionError: string
  readonly routing: RoutingState
  /** The job state that was last applied to this conversation. */
  readonly appliedJob?: WorkflowJob
}

interface PromptRegenerationMarker {
  readonly id: string
  readonly status: 'pending' | 'failed'
}

export interface RoutingState {
  readonly brief?: PendingBrief
  /** The routing panel is shown while this is set. */
  readonly evaluation?: RoutingEvaluation
  /** Extra preferences for the next evaluation. */
  readonly extraText: string
  readonly pending: boolean
}

/** The brief that designers are being recommended for. */
export interface PendingBrief {
  readonly content: string
  readonly assets: readonly ProjectAsset[]
  readonly count: ImageCount
  readonly spec: ImageSpec
  readonly useDesignerDefaultImageSpec: boolean
  /** One preference per line. */
  readonly routingNotes: string
}

export interface WorkspaceToast {
  readonly kind: 'success' | 'info' | 'error'
  readonly message: string
}

export interface LocalSubmission {
  readonly projectId: string
  /** The start time, in milliseconds since the epoch. */
  readonly startedAt: number
}

interface PendingRequest {
  readonly kind: RequestKind
  readonly projectId: string
}

export type RequestKind =
  | 'submitBrief'
  | 'sendProjectMessage'
  | 'skipClarification'
  | 'selectDesigner'
  | 'cancelWorkflowJob'
  | 'retryWorkflowJob'
  | 'uploadComposerFile'
  | 'patchImageSpec'
  | 'patchImageCount'
  | 'savePlanPrompts'
  | 'selectDirection'
  | 'generateOnServer'
  | 'reportLocalGenerationComplete'
  | 'repeatGenerationReport'
  | 'generateImages'
  | 'runLocalJobAction'
  | 'regeneratePlanPrompt'
  | 'reviseVariantOnServer'
  | 'reviseWithLocalModel'
  | 'downloadAllArtworks'

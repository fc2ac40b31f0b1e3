import type { ImageModelProfile } from '../../../contract/image-models'
import type { LocalGeneration, LocalImageJob } from '../../../contract/local-images'
import type { ConversationMessage } from '../../api/records/conversation-message'
import type { Designer } from '../../api/records/designer'
import type { RoutingEvaluation } from '../../api/records/designer-routing'
import type { GenerationCapabilities } from '../../api/records/generation-capabilities'
import type { ImageCount, ImageSpec } from '../../api/records/image-spec'
import type { ImageVariant } from '../../api/records/image-variant'
import type { Project } from '../../api/records/project'
import type { ProjectAsset } from '../../api/records/project-asset'
import type { WorkflowJob } from '../../api/records/workflow-job'
import type { ImageAnnotation } from '../annotations/image-annotation'
import type { ModelChoice } from '../composer/model-choice'
import type { RuntimeMessage } from '../conversation/create-local-message'

/** Everything that the workspace's page shows. Screens read it through the select-*.ts functions. */
export interface WorkspaceState {
  /** The project that the page shows or waits for; "" for a new brief. */
  readonly projectId: string
  readonly runtime: ShownRuntime
  /** What only this page knows of a project, by its id; "" holds that of the new brief. */
  readonly conversations: Readonly<Record<string, LocalConversation>>
  readonly requests: readonly RequestUnderWay[]

  readonly designers: readonly Designer[]
  readonly capabilities: GenerationCapabilities
  /** Not known until the host has answered. */
  readonly modelProfiles: readonly ImageModelProfile[] | undefined
  readonly apiBaseUrl: string
  readonly projectAssets: readonly ProjectAsset[]
  readonly localJobs: readonly LocalImageJob[]
  /** Saved on this machine, earliest first. */
  readonly localImages: readonly LocalGeneration[]
  /** Local generations that any page of the application is handing to the host. */
  readonly localSubmissions: readonly LocalSubmission[]

  /** Also the remark of a revision. */
  readonly composerText: string
  readonly composerAssets: readonly ProjectAsset[]
  /** The designer of a new brief. */
  readonly designerId: string
  readonly modelChoice: ModelChoice
  readonly imageSpec: ImageSpec
  /** The two size inputs as typed. */
  readonly widthInput: string
  readonly heightInput: string
  /** The user chose the specification; until then it follows the designer or the project. */
  readonly imageSpecTouched: boolean
  /** The project that `imageSpec` last followed. */
  readonly imageSpecProjectId: string
  readonly imageCount: ImageCount
  readonly lastManualCount: number
  readonly unsupported4kNotice: boolean

  /** Prompt key -> text, for every plan of the project. */
  readonly promptDrafts: Readonly<Record<string, string>>
  /** Taken at the first edit, so that the service can refuse prompts made for an older manifest. */
  readonly promptEditBase: PromptEditBase | undefined
  /** Delivered plans that are open for another try. */
  readonly editablePromptKeys: Readonly<Record<string, true>>

  readonly revision: RevisionTarget | undefined
  readonly annotations: readonly ImageAnnotation[]

  readonly notice: WorkspaceNotice | undefined

  /** The project record that specification, count and prompts last followed. */
  readonly followedProject: Project | undefined
  /** What was restored after an update outlives the first record of its project. */
  readonly restored: boolean
  /** Made for the first try of a brief and kept until one succeeds. */
  readonly briefKey: string
  /** A brief from the home page that goes out as soon as its designer is known. */
  readonly draftWaits: boolean
  /** Local generations that the service was told of, each once. */
  readonly reportedGenerations: readonly string[]
}

/** The project's workflow as last received. */
export interface ShownRuntime {
  readonly project: Project | undefined
  readonly job: WorkflowJob | undefined
  /** Milliseconds; 0 when nothing came yet. */
  readonly receivedAt: number
  readonly fetching: boolean
  /** The last try failed; what came before still shows. */
  readonly failed: boolean
}

/**
 * Rows and marks that the service doesn't know. They stay with their project, so that an answer
 * that arrives after another project was opened disturbs nobody.
 */
export interface LocalConversation {
  /** What the user just sent, until the answer replaces it. */
  readonly pendingMessage?: RuntimeMessage
  readonly waitingMessage?: ConversationMessage
  readonly runtimeMessages: readonly RuntimeMessage[]
  readonly insufficientCredits: boolean
  readonly regenerationMarker?: PromptRegenerationMarker
  readonly promptRegenerationPendingKey?: string
  /** Why the last revision failed; gone when the next one is sent. */
  readonly revisionError: string
  readonly routing: RoutingState
  /** The job whose outcome the rows last followed. */
  readonly followedJob?: WorkflowJob
  /** Sent, refused, and to be put back when the project shows again. */
  readonly returned?: SentInput
}

export interface PromptRegenerationMarker {
  readonly id: string
  readonly status: 'pending' | 'failed'
}

export interface RoutingState {
  readonly brief?: PendingBrief
  /** The choice of a designer shows exactly while there is one. */
  readonly evaluation?: RoutingEvaluation
  /** Further wishes for the next evaluation. */
  readonly extraText: string
  readonly pending: boolean
}

/** The brief that a designer is sought for. */
export interface PendingBrief {
  readonly content: string
  readonly assets: readonly ProjectAsset[]
  readonly count: ImageCount
  readonly spec: ImageSpec
  readonly useDesignerDefaultImageSpec: boolean
  /** One wish a line. */
  readonly routingNotes: string
}

/** What left the composer with a request; it comes back when the request fails. */
export interface SentInput {
  readonly text: string
  readonly assets: readonly ProjectAsset[]
  readonly revision?: RevisionTarget
  readonly annotations?: readonly ImageAnnotation[]
}

export interface PromptEditBase {
  readonly manifestSha: string | undefined
}

/** The picture under revision. */
export type RevisionTarget =
  | { readonly kind: 'variant'; readonly image: ImageVariant }
  | { readonly kind: 'local'; readonly image: LocalGeneration }

export interface WorkspaceNotice {
  readonly kind: 'success' | 'info' | 'error'
  readonly message: string
}

export interface LocalSubmission {
  readonly projectId: string
  /** Milliseconds. */
  readonly startedAt: number
}

interface RequestUnderWay {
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
  | 'generateImages'
  | 'runLocalJobAction'
  | 'regeneratePlanPrompt'
  | 'reviseVariantOnServer'
  | 'reviseWithLocalModel'
  | 'downloadAllArtworks'

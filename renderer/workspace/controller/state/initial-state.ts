/*
 * Defines the values that the workspace's state starts from. The per-project part is a constant of
 * its own and is spread into the full state, so that it can be applied alone without touching the
 * rest, such as the designers or the chosen model.
 */
import { EMPTY_PROJECT_DRAFT } from '../../composer/drafts/unsent-work'
import { SERVER_MODEL } from '../../composer/models/model-choice'
import { DEFAULT_IMAGE_SPEC } from '../../image-spec/normalize-image-spec'
import { imageSpecState } from './image-spec-state'
import { NEW_BRIEF } from './workspace'
import type { WorkspaceState } from './workspace-state'

/** What is loaded anew for every project. */
export const EMPTY_PROJECT_STATE = {
  ...EMPTY_PROJECT_DRAFT,
  runtime: { project: undefined, job: undefined, receivedAt: 0, fetching: false, failed: false },
  projectAssets: [],
  localJobs: [],
  localImages: [],
  appliedProject: undefined,
  imageSpecTouched: false,
  generationReport: undefined,
} as const satisfies Partial<WorkspaceState>

/**
 * `imageSpecState` fills the spec and both size fields together, so the text matches the spec from
 * the start.
 */
export const INITIAL_STATE: WorkspaceState = {
  ...EMPTY_PROJECT_STATE,
  projectId: NEW_BRIEF,
  conversations: {},
  requests: [],

  designers: [],
  capabilities: undefined,
  modelProfiles: undefined,
  apiBaseUrl: '',
  clockOffset: 0,
  localSubmissions: [],

  designerId: '',
  modelChoice: SERVER_MODEL,
  ...imageSpecState(DEFAULT_IMAGE_SPEC),
  imageSpecProjectId: '',
  imageCount: 'auto',
  lastManualCount: 1,
  unsupported4kNotice: false,

  toast: undefined,

  restored: false,
  shouldSendDraft: false,
}

import { readAgentDraft } from '../../composer/drafts/agent-draft'
import { readStoredRecoveryState } from '../../composer/drafts/stored-recovery'
import { readModelChoice } from '../../composer/models/model-choice'
import { DEFAULT_IMAGE_SPEC } from '../../image-spec/normalize-image-spec'
import { imageSpecState } from './image-spec-state'
import { queryParameter } from './query-parameter'
import type { WorkspaceState } from './workspace-state'

/** Starts from the state saved before an update restart, or else from the home page's draft. */
export function initialState(path: string): WorkspaceState {
  const projectId = queryParameter(path, 'project_id')
  const recovery = readStoredRecoveryState(path)
  const draft = readAgentDraft()
  return {
    ...EMPTY_PROJECT_STATE,
    projectId,
    conversations: {},
    requests: [],

    designers: [],
    capabilities: {},
    modelProfiles: undefined,
    apiBaseUrl: '',
    localSubmissions: [],

    composerText: recovery?.brief ?? draft?.brief ?? '',
    composerAssets: recovery?.assets ?? (projectId ? [] : (draft?.assets ?? [])),
    designerId: recovery?.designerId ?? draft?.designerId ?? queryParameter(path, 'designer_id'),
    modelChoice: draft?.modelChoice || readModelChoice(),
    ...imageSpecState(recovery?.imageSpec ?? draft?.imageSpec ?? DEFAULT_IMAGE_SPEC),
    imageSpecTouched: Boolean(recovery ?? draft?.imageSpec),
    imageSpecProjectId: '',
    imageCount: recovery?.targetImageCount ?? draft?.targetImageCount ?? 'auto',
    lastManualCount: 1,
    unsupported4kNotice: false,

    revision: undefined,
    annotations: [],
    toast: undefined,

    restored: recovery !== undefined,
    briefKey: '',
    shouldSendDraft: !recovery && !projectId && Boolean(draft?.brief.trim()),
    reportedGenerations: [],
  }
}

export const EMPTY_PROJECT_STATE = {
  runtime: { project: undefined, job: undefined, receivedAt: 0, fetching: false, failed: false },
  projectAssets: [],
  localJobs: [],
  localImages: [],
  promptDrafts: {},
  promptEditBase: undefined,
  editablePromptKeys: {},
  appliedProject: undefined,
} as const satisfies Partial<WorkspaceState>

/*
 * Builds the complete first state of the workspace from the query of the path, a stored recovery
 * and a stored draft. The values that belong to no project are spread first, so that the fields
 * listed after them can replace them.
 */
import { readAgentDraft } from '../composer/agent-draft'
import { readModelChoice } from '../composer/model-choice'
import { readStoredRecoveryState } from '../composer/stored-recovery'
import { DEFAULT_IMAGE_SPEC } from '../image-spec/normalize-image-spec'
import { queryParameter } from './query-parameter'
import { NOTHING_OF_PROJECT } from './session'
import { shownImageSpec } from './specification'
import type { WorkspaceState } from './workspace-state'

/** The page as it opens: with what an update interrupted, else with the home page's brief. */
export function initialState(path: string): WorkspaceState {
  const projectId = queryParameter(path, 'project_id')
  const recovery = readStoredRecoveryState(path)
  const draft = readAgentDraft()
  // Each field falls back by itself. With `??` an empty brief in the recovery still beats the
  // draft's, while an empty modelChoice gives way through `||`. The draft's assets are used only
  // without a project id. A recovery marks the specification as touched in any case, a draft only
  // if it has one. draftWaits needs a brief that is not blank, and neither a recovery nor a
  // project.
  return {
    ...NOTHING_OF_PROJECT,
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
    ...shownImageSpec(recovery?.imageSpec ?? draft?.imageSpec ?? DEFAULT_IMAGE_SPEC),
    imageSpecTouched: Boolean(recovery ?? draft?.imageSpec),
    imageSpecProjectId: '',
    imageCount: recovery?.targetImageCount ?? draft?.targetImageCount ?? 'auto',
    lastManualCount: 1,
    unsupported4kNotice: false,

    revision: undefined,
    annotations: [],
    notice: undefined,

    restored: recovery !== undefined,
    briefKey: '',
    draftWaits: !recovery && !projectId && Boolean(draft?.brief.trim()),
    reportedGenerations: [],
  }
}

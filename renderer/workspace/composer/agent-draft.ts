import type { ImageCount, ImageSpec } from '../../api/records/image-spec'
import type { ProjectAsset } from '../../api/records/project-asset'
import type { ModelChoice } from './model-choice'
import { readAssetList } from './read-asset-list'

const KEY = 'orvanta.desktop.agent.draft'

/** A brief on its way from the home page to the workspace. */
export interface AgentDraft {
  brief: string
  designerId?: string
  /** Only when the user changed it. */
  imageSpec?: ImageSpec
  targetImageCount?: ImageCount
  modelChoice?: ModelChoice
  assets?: ProjectAsset[]
}

export function saveAgentDraft(draft: AgentDraft): void {
  sessionStorage.setItem(KEY, JSON.stringify(draft))
}

/** Leaves the draft in place: it is removed only when it is sent, so that a reload keeps it. */
export function readAgentDraft(): AgentDraft | undefined {
  try {
    const stored = JSON.parse(sessionStorage.getItem(KEY) ?? 'null') as AgentDraft | null
    if (typeof stored?.brief !== 'string') return undefined
    return { ...stored, assets: stored.assets && readAssetList(stored.assets) }
  } catch {
    return undefined
  }
}

export function clearAgentDraft(): void {
  sessionStorage.removeItem(KEY)
}

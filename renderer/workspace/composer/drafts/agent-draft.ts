import * as v from 'valibot'
import { listOf, maybe, maybeString } from '../../../../contract/tolerant-schema'
import { ImageCountSchema, StoredImageSpecSchema } from '../../../api/records/image-spec'
import { ProjectAssetSchema } from '../../../api/records/project-asset'
import { normalizeImageSpec } from '../../image-spec/normalize-image-spec'
import { readStoredJson } from './stored-json'

const KEY = 'orvanta.desktop.agent.draft'

/** A brief passed from the home page to the workspace. */
const AgentDraftSchema = v.object({
  brief: v.string(),
  designerId: maybeString,
  /** Set only if the user changed the image spec. */
  imageSpec: maybe(
    v.pipe(
      StoredImageSpecSchema,
      v.transform((spec) => normalizeImageSpec(spec)),
    ),
  ),
  targetImageCount: maybe(ImageCountSchema),
  modelChoice: maybeString,
  assets: maybe(listOf(ProjectAssetSchema)),
})
export type AgentDraft = v.InferOutput<typeof AgentDraftSchema>

export function saveAgentDraft(draft: AgentDraft): void {
  sessionStorage.setItem(KEY, JSON.stringify(draft))
}

/** Does not remove the draft: it stays until it is sent or edited, so that it survives a reload. */
export function readAgentDraft(): AgentDraft | undefined {
  return readStoredJson(() => sessionStorage.getItem(KEY), AgentDraftSchema)
}

export function clearAgentDraft(): void {
  sessionStorage.removeItem(KEY)
}

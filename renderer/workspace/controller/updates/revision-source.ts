/*
 * Builds the attachment that stands for an image under revision, and computes the draft fields
 * that change when a revision ends. Closing keeps the remark and arrows under the image's id
 * before it clears the revision, while the plain removal keeps nothing. The results are new
 * objects that the caller has to apply.
 */
import type { ProjectAsset } from '../../../api/records/project-asset'
import { isRevisionSource } from '../../composer/attachments/attachment-kinds'
import type { ProjectDraft, RevisionTarget } from '../../composer/drafts/unsent-work'

/** A client-only attachment that represents the image being revised in the composer. */
export function revisionSourceAsset({ kind, image }: RevisionTarget): ProjectAsset {
  const source = {
    id: `revision:${kind}:${image.id}`,
    asset_type: 'revision_source_image',
    mime_type: 'image/png',
    status: 'local_reference',
  }
  if (kind === 'variant') {
    return {
      ...source,
      url: image.image_url,
      thumbnail_url: image.thumbnail_url ?? undefined,
      file_name: '候选图',
    }
  }
  const { projectId, imageUrl, fileName } = image
  return {
    ...source,
    project_id: projectId,
    url: imageUrl,
    thumbnail_url: imageUrl,
    file_name: fileName,
  }
}

/** Ends the revision, but keeps its remark and arrows for when the image is revised again. */
export function withClosedRevision(
  draft: ProjectDraft,
): Pick<ProjectDraft, 'revision' | 'annotations' | 'composerAssets' | 'revisionDrafts'> {
  const { revision, composerText: feedback, annotations, revisionDrafts } = draft
  // The text isn't trimmed, so a remark of one space still counts as content. An empty revision
  // passes the stored drafts on unchanged.
  const isEmpty = feedback === '' && annotations.length === 0
  return {
    ...withoutRevision(draft),
    revisionDrafts:
      revision && !isEmpty
        ? { ...revisionDrafts, [revision.image.id]: { feedback, annotations } }
        : revisionDrafts,
  }
}

export function withoutRevision(
  state: ProjectDraft,
): Pick<ProjectDraft, 'revision' | 'annotations' | 'composerAssets'> {
  // The composer's text isn't among these fields, so the caller decides what becomes of it.
  return {
    revision: undefined,
    annotations: [],
    composerAssets: state.composerAssets.filter((asset) => !isRevisionSource(asset)),
  }
}

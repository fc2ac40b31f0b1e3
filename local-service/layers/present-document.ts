/*
 * Turns a stored layer document record into the shape that clients receive. The record holds asset
 * ids, which presentDocument expands into content paths through assetPath, while statusOf reduces
 * the separation to one of three words. Nothing is saved here, so the result is only as fresh as
 * the record passed in.
 */
import type { LayerDocument } from '../../contract/layer-document'
import type { ProjectRecord } from '../projects/project-record'
import { isSeparating, type LayerDocumentRecord } from './layer-document'

/**
 * Sent unchanged with every document; nothing here charges it.
 */
const SEPARATION_CREDITS = 20

/**
 * The path has no host, so a client resolves it against the service's own address.
 */
export function assetPath(assetId: string): string {
  return `/api/v2/layer-assets/${assetId}/content`
}

/** The document as the service's clients see it. */
export function presentDocument(
  record: LayerDocumentRecord,
  project: ProjectRecord | undefined,
): LayerDocument {
  const { source, cleanBackground, separation, body } = record
  return {
    id: record.id,
    revision: record.revision,
    project_id: record.projectId,
    project_name: project?.project.name ?? '',
    project_kind: project?.project.project_kind ?? 'designer',
    source_name: record.sourceName,
    source_url: assetPath(source.assetId),
    source_asset_id: source.assetId,
    source_sha256: source.sha256,
    clean_background_url: cleanBackground && assetPath(cleanBackground.assetId),
    clean_background_asset_id: cleanBackground?.assetId ?? null,
    stable_separation_id: record.stableSeparationId,
    status: statusOf(record),
    active_separation: separation && {
      id: separation.id,
      status: separation.status,
      run_id: separation.run_id,
      attempt_count: separation.attempt_count,
      input_document_revision: separation.input_document_revision,
    },
    separation_credits: SEPARATION_CREDITS,
    exports: record.exports,
    canvas: body.canvas,
    document: body,
  }
}

/**
 * The `!` relies on isSeparating being false when there is no separation. During one, an
 * attempt_count of 1 gives 'separating' and 2 or more gives 'retrying'.
 */
function statusOf(record: LayerDocumentRecord): 'ready' | 'separating' | 'retrying' {
  if (!isSeparating(record)) return 'ready'
  return record.separation!.attempt_count > 1 ? 'retrying' : 'separating'
}

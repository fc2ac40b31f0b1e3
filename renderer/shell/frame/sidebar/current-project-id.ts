/*
 * Derives the current project's id from the location. The query parameter goes before the path,
 * and a document id in the path has to be looked up in the given projects, so the result is
 * undefined while that project is not among them.
 */
import type { Project } from '../../../api/records/project'

const BLANK_LAYER_PROJECT = /^\/agent\/layer-editor\/project\/([^/]+)\/?$/
/**
 * The group takes a single segment, so '/agent/layer-editor/project/7' does not match here.
 */
const LAYER_DOCUMENT = /^\/agent\/layer-editor\/([^/]+)\/?$/

/** The project that the page at this location shows, if any. */
export function currentProjectId(
  location: { pathname: string; search: string },
  projects: readonly Pick<Project, 'id' | 'layer_document_id'>[],
): string | undefined {
  const { pathname, search } = location
  if (pathname === '/home/tools/layer-editor') return undefined
  const idInQuery = new URLSearchParams(search).get('project_id')
  if (idInQuery) return idInQuery
  const blankProject = BLANK_LAYER_PROJECT.exec(pathname)
  if (blankProject) return decodeSegment(blankProject[1])
  const documentId = decodeSegment(LAYER_DOCUMENT.exec(pathname)?.[1])
  return documentId && projects.find((project) => project.layer_document_id === documentId)?.id
}

/**
 * decodeURIComponent throws on a malformed escape such as '%'; such a segment counts as absent.
 */
function decodeSegment(segment: string | undefined): string | undefined {
  try {
    return segment && decodeURIComponent(segment)
  } catch {
    return undefined
  }
}

export function projectPath(projectId: string): string {
  return `/agent?project_id=${encodeURIComponent(projectId)}`
}

/** The path of a project that holds only layer work. */
export function layerProjectPath(projectId: string): string {
  return `/agent/layer-editor/project/${encodeURIComponent(projectId)}`
}

export function layerDocumentPath(documentId: string): string {
  return `/agent/layer-editor/${encodeURIComponent(documentId)}`
}

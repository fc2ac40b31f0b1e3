/** Returns "" if the path's query lacks the parameter. */
export function queryParameter(path: string, name: 'project_id' | 'designer_id'): string {
  return new URLSearchParams(path.split('?')[1]).get(name) ?? ''
}

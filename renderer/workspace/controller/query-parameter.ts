/** Of a path with its query; "" when it names none. */
export function queryParameter(path: string, name: 'project_id' | 'designer_id'): string {
  return new URLSearchParams(path.split('?')[1]).get(name) ?? ''
}

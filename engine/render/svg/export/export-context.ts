import type { SceneGraph } from '../../../document/graph/scene-graph'
import type { DocumentColorSpace } from '../../../document/records/color'
import type { SvgElement } from './svg-element'

export interface ExportContext {
  readonly graph: SceneGraph
  readonly colorSpace: DocumentColorSpace
  /** The content of the "defs" element. */
  readonly definitions: SvgElement[]
}

/** Adds a definition under the next id and returns the "url(#id)" that refers to it. */
export function define(
  { definitions }: ExportContext,
  prefix: 'grad' | 'img' | 'fx' | 'clip',
  create: (id: string) => SvgElement,
): string {
  const id = `${prefix}${definitions.length}`
  definitions.push(create(id))
  return `url(#${id})`
}

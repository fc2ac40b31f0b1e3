import { GLYPH_AFFECTING_KEYS } from '../../../../document/graph/field-sets'
import { valuesEqual } from '../../../../document/records/plain-data'
import type { SceneNode } from '../../../../document/records/scene-node'
import type { InstanceResolutionContext } from '../context'
import { updateAsImport } from '../node-updates'
import { nodesInScope } from '../scope'
import { componentChain } from '../tree-walks'

/**
 * Setting a text or a font clears a node's glyphs, even when the value is the same. This gives each
 * cloned text its derived glyphs, or else those of the nearest source with equal text and style.
 */
export function restoreGlyphs({
  graph,
  activeNodeIds,
  derivedGlyphs,
}: InstanceResolutionContext): void {
  const glyphsOf = (node: SceneNode) => derivedGlyphs.get(node.id) ?? node.figmaDerivedTextGlyphs
  for (const node of nodesInScope(graph, activeNodeIds)) {
    if (node.type !== 'TEXT' || !node.componentId) continue
    const owner = componentChain(graph, node.id).find(
      (candidate) => glyphsOf(candidate)?.length && isSetAlike(candidate, node),
    )
    const glyphs = owner && glyphsOf(owner)
    if (glyphs && glyphs !== node.figmaDerivedTextGlyphs) {
      updateAsImport(graph, node.id, { figmaDerivedTextGlyphs: glyphs })
    }
  }
}

function isSetAlike(a: SceneNode, b: SceneNode): boolean {
  return [...GLYPH_AFFECTING_KEYS].every((field) => valuesEqual(a[field], b[field]))
}

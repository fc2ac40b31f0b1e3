/*
 * Walks a node's subtree and turns it into nested SVG elements. Placement, opacity, blend mode and
 * effects go on a group around the node's shapes and children, so everything inside it can be
 * written in the node's local coordinates. Children come back through `nodeElement`, and clip
 * paths and filters are added to the shared context on the way. The group is left out where it
 * would carry no attributes and hold a single element.
 */
import { withVariableColors } from '../../../document/graph/variable-colors'
import type { BlendMode } from '../../../document/records/paint'
import type { NodePlacement, SceneNode } from '../../../document/records/scene-node'
import { clipsChildren } from '../../../document/records/scene-node'
import { isNormalBlendMode } from '../../paint/blend-mode'
import { roundTo } from '../../paths/write-path-data'
import { opacityValue } from './color-attributes'
import { defineEffectFilter } from './effect-filter'
import { define, type ExportContext } from './export-context'
import { boxElement, shapeElements } from './shape-elements'
import { element, hasAttributes, type SvgElement } from './svg-element'
import { textElement } from './text-element'

/** The node with its subtree; null when it is hidden or there is nothing to write. */
export function nodeElement(context: ExportContext, original: SceneNode): SvgElement | null {
  // Returning before any other step also keeps the definitions of a hidden subtree out of the
  // document.
  if (!original.visible) return null
  // Everything below has to use `node` rather than `original`, or the colors from variables would
  // be missed.
  const node = withVariableColors(context.graph, original)
  const group = {
    transform: transformText(node) || undefined,
    opacity: opacityValue(node.opacity),
    style: blendModeStyle(node.blendMode),
    filter: defineEffectFilter(context, node),
  }
  if (node.type === 'TEXT') return element('g', group, [textElement(context, node)])

  const clipPath = defineClipPath(context, node)
  // The shapes come first because SVG paints later elements on top, and children belong above
  // their parent.
  const content = [...shapeElements(context, node), ...childElements(context, node, clipPath)]
  if (content.length > 1 || hasAttributes(group)) return element('g', group, content)
  return content[0] ?? null
}

function defineClipPath(context: ExportContext, node: SceneNode): string | null {
  if (!clipsChildren(node) || node.childIds.length === 0) return null
  // The box needs no transform: the clip is used inside the node's own group, where local
  // coordinates apply.
  return define(context, 'clip', (id) => element('clipPath', { id }, [boxElement(node)]))
}

function childElements(
  context: ExportContext,
  node: SceneNode,
  clipPath: string | null,
): SvgElement[] {
  const children = context.graph
    .getChildren(node.id)
    .flatMap((child) => nodeElement(context, child) ?? [])
  if (!clipPath || children.length === 0) return children
  // The clip gets a group of its own, so that it cuts the children but not the node's own shape
  // and stroke.
  return [element('g', { 'clip-path': clipPath }, children)]
}

/** Equals `nodeLocalMatrix`: the shape is rotated first and flipped after that. */
function transformText({ x, y, width, height, rotation, flipX, flipY }: NodePlacement): string {
  // `roundTo` takes the number of decimals as its second argument, so passing it to `map` directly
  // would hand it the index.
  const call = (name: string, ...args: number[]) =>
    `${name}(${args.map((value) => roundTo(value)).join(', ')})`
  const parts: string[] = []
  if (roundTo(x) !== 0 || roundTo(y) !== 0) parts.push(call('translate', x, y))
  if (flipX || flipY) {
    // Scaling by -1 mirrors around the origin, and the translation brings the shape back into its
    // box. With a width of 100, x = 30 goes to -30 and then to 70.
    parts.push(call('translate', flipX ? width : 0, flipY ? height : 0))
    parts.push(call('scale', flipX ? -1 : 1, flipY ? -1 : 1))
  }
  // SVG applies a transform list from right to left, so the rotation, written last, takes effect
  // first.
  if (roundTo(rotation) !== 0) parts.push(call('rotate', rotation, width / 2, height / 2))
  return parts.join(' ')
}

function blendModeStyle(mode: BlendMode): string | undefined {
  if (isNormalBlendMode(mode)) return undefined
  return `mix-blend-mode: ${mode.toLowerCase().replace('_', '-')}`
}

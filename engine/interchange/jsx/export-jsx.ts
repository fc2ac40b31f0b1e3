/*
 * Renders scene nodes as indented JSX text, either as component tags with design props or as HTML
 * elements with Tailwind classes. The public functions look nodes up by id and hand them to
 * nodeToJsx, which picks a tag, gathers the props and recurses through childContent with a growing
 * depth. An empty string means "nothing to show" throughout, and callers filter it out before
 * joining.
 */
import type { SceneGraph } from '../../document/graph/scene-graph'
import { withVariableColors } from '../../document/graph/variable-colors'
import type { NodeId } from '../../document/records/node-id'
import { unless } from '../../document/records/plain-data'
import type { SceneNode, SceneNodeType } from '../../document/records/scene-node'
import { escapeJsxText, formatJsxProp, type JsxProp } from './jsx-syntax'
import { tailwindClassesForNode } from './node-classes'
import { nodeJsxProps } from './node-props'
import { customName } from './node-values'
import { presentEntries } from './omit-defaults'

/** The engine's component tags with design props, or plain elements with Tailwind classes. */
export type JsxFormat = 'tessaline' | 'tailwind'

/**
 * Partial, because a missing entry is how a node type is marked as not exportable.
 */
type TagNames = Partial<Record<SceneNodeType, string>>

const INDENT = '  '

/** A node of any other type is left out, with its subtree. */
const ComponentTagNames: TagNames = {
  FRAME: 'Frame',
  RECTANGLE: 'Rectangle',
  ROUNDED_RECTANGLE: 'Rectangle',
  ELLIPSE: 'Ellipse',
  TEXT: 'Text',
  LINE: 'Line',
  STAR: 'Star',
  POLYGON: 'Polygon',
  VECTOR: 'Vector',
  GROUP: 'Group',
  SECTION: 'Section',
  COMPONENT: 'Component',
  COMPONENT_SET: 'Frame',
  INSTANCE: 'Frame',
}

/**
 * The keys are taken from ComponentTagNames, so both formats leave out the same types. TEXT and
 * SECTION come after the spread in order to replace its div.
 */
const ElementTagNames: TagNames = {
  ...Object.fromEntries(Object.keys(ComponentTagNames).map((type) => [type, 'div'])),
  TEXT: 'p',
  SECTION: 'section',
}

/** The nodes' JSX, separated by empty lines. */
export function sceneNodesToJsx(
  ids: readonly NodeId[],
  graph: SceneGraph,
  format: JsxFormat = 'tessaline',
): string {
  return ids
    .map((id) => sceneNodeToJsx(id, graph, format))
    .filter(Boolean)
    .join('\n\n')
}

/** The JSX of a node, even a hidden one, and its visible descendants; empty for a missing node. */
export function sceneNodeToJsx(
  id: NodeId,
  graph: SceneGraph,
  format: JsxFormat = 'tessaline',
): string {
  const node = graph.getNode(id)
  return node ? nodeToJsx(node, graph, 0, format) : ''
}

function nodeToJsx(
  original: SceneNode,
  graph: SceneGraph,
  depth: number,
  format: JsxFormat,
): string {
  const tag = (format === 'tailwind' ? ElementTagNames : ComponentTagNames)[original.type]
  if (!tag) return ''
  // The prop builders and the content read the node returned here, so this step has to come before
  // them.
  const node = withVariableColors(graph, original)
  const indent = INDENT.repeat(depth)
  const props = format === 'tailwind' ? elementProps(node, graph) : nodeJsxProps(node, graph)
  const opening = [`${indent}<${tag}`, ...props.map((prop) => formatJsxProp(...prop))].join(' ')
  const content =
    node.type === 'TEXT' ? textContent(node.text, depth) : childContent(node, graph, depth, format)
  // A node whose children were all left out has empty content too, and closes itself like a leaf.
  return content ? `${opening}>${content}</${tag}>` : `${opening} />`
}

/**
 * The class list can be empty, as for a plain frame without a size, and then className is omitted
 * instead of being written as "".
 */
function elementProps(node: SceneNode, graph: SceneGraph): JsxProp[] {
  return presentEntries({
    'data-name': customName(node),
    className: unless('', tailwindClassesForNode(node, graph).join(' ')),
  })
}

function textContent(text: string, depth: number): string {
  // Escaping comes first so that the indentation and line breaks added later are left as they are.
  const escaped = escapeJsxText(text)
  // One line stays between the tags. With a break, "a\nb" at depth 1 becomes two lines indented by
  // four spaces, and the closing tag gets two.
  if (!escaped.includes('\n')) return escaped
  const lines = escaped.split('\n').map((line) => INDENT.repeat(depth + 1) + line)
  return block(lines, depth)
}

function childContent(
  node: SceneNode,
  graph: SceneGraph,
  depth: number,
  format: JsxFormat,
): string {
  // Visibility is tested here and not in nodeToJsx, which is why a hidden root is still exported.
  // A child writes its own indent, so it is passed the deeper level.
  const children = graph
    .getChildren(node.id)
    .filter(({ visible }) => visible)
    .map((child) => nodeToJsx(child, graph, depth + 1, format))
    .filter(Boolean)
  return children.length > 0 ? block(children, depth) : ''
}

/** Puts the lines between a line break and the closing tag's indent. */
function block(lines: readonly string[], depth: number): string {
  return `\n${lines.join('\n')}\n${INDENT.repeat(depth)}`
}

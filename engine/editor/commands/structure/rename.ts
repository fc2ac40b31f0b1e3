/*
 * Renames one node directly, or the whole selection by pattern as one undo step.
 * `previewRenameSelected` computes the new names without changing the graph, and `renameSelected`
 * applies exactly that result, so a preview and the rename agree as long as selection, names and
 * options stay the same.
 */
import { existingNodes } from '../../../document/graph/traversal'
import type { NodeId } from '../../../document/records/node-id'
import type { SceneNodeType } from '../../../document/records/scene-node'
import type { EditorCommandContext } from '../../command-context'
import { captureFields, changesEntry } from '../history/changes-entry'

export interface BatchRenameOptions {
  /** A regular expression for the part to replace; by default the whole name is replaced. */
  match?: string
  /**
   * The replacement pattern, as for `String.replace`. In addition "$n" counts up, "$N" counts down,
   * and "$nnn" pads to 3 digits.
   */
  replacement: string
  /**
   * Defaults to 1, also when not finite. Fractions are cut off: 9.7 starts at 9.
   */
  startNumber?: number
}

export interface BatchRenameResult {
  /**
   * Empty when the pattern is invalid.
   */
  names: Map<NodeId, string>
  error: 'invalid-pattern' | null
}

/** A blank name becomes the type's default name. No undo entry. */
export function renameNode({ graph }: EditorCommandContext, id: NodeId, name: string): void {
  const node = graph.getNode(id)
  if (node) graph.updateNode(id, { name: name.trim() || defaultNameOf(node.type) })
}

export function previewRenameSelected(
  { graph, state }: EditorCommandContext,
  { match, replacement, startNumber = 1 }: BatchRenameOptions,
): BatchRenameResult {
  const pattern = compilePattern(match || '^.*$')
  if (!pattern) return { names: new Map(), error: 'invalid-pattern' }
  const start = Number.isFinite(startNumber) ? Math.trunc(startNumber) : 1
  const nodes = existingNodes(graph, state.selectedIds)
  const names = nodes.map(({ id, name, type }, index) => {
    // Numbers go in before `String.replace` sees the pattern, which then expands "$&" and "$1" for
    // the node's name. For three nodes from 1, "$n" gives 1, 2, 3 and "$N" gives 3, 2, 1. A node
    // whose name does not match still uses up its number.
    const numbered = insertNumbers(replacement, start + index, start + nodes.length - index - 1)
    return [id, name.replace(pattern, numbered).trim() || defaultNameOf(type)] as const
  })
  return { names: new Map(names), error: null }
}

export function renameSelected(context: EditorCommandContext, options: BatchRenameOptions): void {
  const { names } = previewRenameSelected(context, options)
  // Covers an invalid pattern as well as an empty selection, so neither leaves an undo entry.
  if (names.size === 0) return
  const before = captureFields(context.graph, names.keys(), ['name'])
  const after = new Map([...names].map(([id, name]) => [id, { name }]))
  context.undo.execute(changesEntry(context, 'Rename selection', before, after, []))
}

function compilePattern(source: string): RegExp | null {
  try {
    // The constructor throws on a malformed pattern such as "(". There is no global flag, so just
    // the first match in a name is replaced.
    return new RegExp(source)
  } catch {
    return null
  }
}

function insertNumbers(replacement: string, ascending: number, descending: number): string {
  return replacement.replace(/\$([nN]+)/g, (_token, letters: string) => {
    const number = letters.startsWith('n') ? ascending : descending
    // The sign stays outside the padding: -1 for "$nn" becomes "-01".
    return (number < 0 ? '-' : '') + String(Math.abs(number)).padStart(letters.length, '0')
  })
}

/** "BOOLEAN_OPERATION" becomes "Boolean operation". */
function defaultNameOf(type: SceneNodeType): string {
  return type.charAt(0) + type.slice(1).toLowerCase().replaceAll('_', ' ')
}

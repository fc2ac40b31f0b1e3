import { copyInstanceSyncedFields } from '../../../document/graph/synced-fields'
import { markCopyOrigin, sameCopyOrigin } from '../../../document/records/copy-origin'
import type { NodeId } from '../../../document/records/node-id'
import { copyEffects, copyPaints, copyStrokes } from '../../../document/records/paint'
import { isEmpty, omitKeys, pickKeys } from '../../../document/records/plain-data'
import type { NodeChanges, SceneNode } from '../../../document/records/scene-node'
import { copyStyleRuns } from '../../../document/records/text-style'
import { type InstanceResolutionContext, isProtected } from './context'
import { differingFields } from './node-updates'
import { countWork } from './work-limit'

const COPIED_SCALARS = [
  'text',
  'visible',
  'opacity',
  'locked',
  'layoutGrow',
  'textAutoResize',
] as const

export function syncedFieldsFrom(
  source: SceneNode,
  componentId: NodeId | null,
  extraFields?: NodeChanges,
): NodeChanges {
  return {
    ...copyInstanceSyncedFields(source),
    componentId,
    figmaDerivedLayout: source.figmaDerivedLayout && { ...source.figmaDerivedLayout },
    ...extraFields,
  }
}

/** Copies the overridable fields, except those that an override has set on the target. */
export function copyOverridableFields(
  context: InstanceResolutionContext,
  source: SceneNode,
  target: SceneNode,
): void {
  countWork(context, 'copy')
  const isOpen = (field: string) => !isProtected(context, target.id, field)
  const changes = differingFields(source, target, COPIED_SCALARS.filter(isOpen))

  function copyList<Field extends 'fills' | 'strokes' | 'effects' | 'styleRuns'>(
    field: Field,
    copy: (list: SceneNode[Field]) => SceneNode[Field],
  ): void {
    if (sameCopyOrigin(source[field], target[field]) || !isOpen(field)) return
    changes[field] = markCopyOrigin(source[field], copy(source[field]))
  }
  copyList('fills', copyPaints)
  copyList('strokes', copyStrokes)
  copyList('effects', copyEffects)
  copyList('styleRuns', copyStyleRuns)

  function copyBindings(matches: (key: string) => boolean): void {
    const current = changes.boundVariables ?? target.boundVariables
    changes.boundVariables = {
      ...omitKeys(current, Object.keys(current).filter(matches)),
      ...pickKeys(source.boundVariables, Object.keys(source.boundVariables).filter(matches)),
    }
  }
  if (changes.fills) copyBindings((key) => key.startsWith('fills/'))
  if (changes.strokes) copyBindings((key) => key.startsWith('strokes/'))
  if (source.boundVariables.opacity !== target.boundVariables.opacity) {
    copyBindings((key) => key === 'opacity')
  }

  if (!isEmpty(changes)) context.graph.updateNode(target.id, changes)
}

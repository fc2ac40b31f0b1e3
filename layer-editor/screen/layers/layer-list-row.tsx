/*
 * Draws one row of the layer list, with buttons for selecting, showing and locking. What it shows
 * is read from the island on every store change and reduced to plain data, so the row renders
 * again only when that content differs. Clicks call island functions and keep no state here; their
 * effect comes back through the same reading.
 */
import { Eye, EyeOff, Lock, LockOpen } from 'lucide-react'
import { memo, useEffect, useRef } from 'react'
import type { NodeId } from '../../../engine/document/records/node-id'
import type { SceneNodeType } from '../../../engine/document/records/scene-node'
import { IconButton } from '../../../renderer/ui/icon-button'
import type { Island } from '../../island/island'
import type { LayerRow } from '../../island/layer-list/build-layer-rows'
import { rowLabel } from '../../island/layer-list/filter-layer-rows'
import { needsReview } from '../../island/layer-list/review'
import { isRowSelected, selectLayerRow } from '../../island/layer-list/select-layer-row'
import {
  isPanelRow,
  isRowVisible,
  toggleLayerLock,
  toggleRowVisibility,
} from '../../island/layer-list/toggle-layer'
import { fixedNodeIds, isProtected } from '../../island/structure/protected-nodes'
import { useIsland, useIslandValue } from '../island-context'
import './layer-list-row.css'

const BASE_INDENT = 8
/**
 * A row at level 2 starts at 8 + 14 × 2 = 36 pixels.
 */
const INDENT_PER_LEVEL = 14
/**
 * Types without an entry are shown as ◇.
 */
const TYPE_MARKS: Partial<Record<SceneNodeType, string>> = { TEXT: 'T', GROUP: '▣', FRAME: '▣' }

interface LayerListRowProps {
  row: LayerRow
  select: (id: NodeId, additive: boolean) => void
}

/**
 * `memo` spares rows whose props are unchanged when the list renders, which works only if the
 * parent passes the same `row` and `select` objects again. Changes in the store still reach the
 * row through its own subscription.
 */
export const LayerListRow = memo(function LayerListRow({ row, select }: LayerListRowProps) {
  const island = useIsland()
  const element = useRef<HTMLLIElement>(null)
  // `describeRow` builds a new object on each run, which is harmless because the hook compares
  // content and not identity.
  const { label, selected, visible, layer } = useIslandValue(() => describeRow(island, row))
  // Protected rows are skipped: every view switch selects the background, so the list would jump.
  const shouldReveal = selected && layer?.isProtected === false
  // Scrolls on mount or when the row becomes selected, not on later renders, so the user can
  // scroll away from a selected row. A row without a layer never scrolls, as its `isProtected` is
  // undefined and not false. With `nearest`, a row already in full view doesn't move.
  useEffect(() => {
    if (shouldReveal) element.current?.scrollIntoView({ block: 'nearest' })
  }, [shouldReveal])

  // Both labels name what a click will do, not the present state: a visible row offers 隐藏.
  const eyeAction = visible ? '隐藏' : '显示'
  const lockAction = layer?.locked ? '解锁' : '锁定'
  return (
    <li ref={element} className="layer-row" data-kind={row.kind} data-selected={selected}>
      <button
        type="button"
        className="layer-row-main"
        style={{ paddingLeft: BASE_INDENT + INDENT_PER_LEVEL * row.level }}
        aria-pressed={selected}
        onClick={({ metaKey, ctrlKey }) => selectLayerRow(island, row, select, metaKey || ctrlKey)}
      >
        {layer?.needsReview && (
          <span className="layer-row-badge" title="需要校对">
            !
          </span>
        )}
        <span className="layer-row-type" aria-hidden>
          {TYPE_MARKS[row.type] ?? '◇'}
        </span>
        <span className="layer-editor-ellipsis" title={row.type === 'TEXT' ? label : undefined}>
          {label}
        </span>
        {layer?.isProtected && <small> 保护</small>}
        {layer?.size && <small className="layer-row-size">{layer.size}</small>}
      </button>
      {row.kind !== 'source_group' && (
        <IconButton
          size="small"
          iconSize="small"
          icon={visible ? Eye : EyeOff}
          label={`${eyeAction}${row.name}`}
          tooltip={eyeAction}
          data-pinned={!visible || row.kind === 'canvas'}
          disabled={layer?.isFixed && !isPanelRow(island, row)}
          onClick={() => toggleRowVisibility(island, row)}
        />
      )}
      {layer && (
        <IconButton
          size="small"
          iconSize="small"
          icon={layer.locked ? Lock : LockOpen}
          label={`${lockAction}${layer.name}`}
          tooltip={lockAction}
          data-pinned={layer.locked && !layer.isFixed}
          disabled={layer.isFixed}
          onClick={() => toggleLayerLock(island, layer.id)}
        />
      )}
    </li>
  )
})

/**
 * Looks the node up again by its id, so the values are current even while `row` stays the same
 * object. When the graph has no such node, `layer` is empty, and the row goes without badge, size
 * and lock button. The fields are copied out because the graph changes nodes in place: comparing a
 * node with itself would show no difference. Only text layers get a size, so 120.4 by 39.6 reads
 * "120 × 40"; for other types it is false and nothing is drawn.
 */
function describeRow(island: Island, row: LayerRow) {
  const node = row.node && island.editor.graph.getNode(row.node.id)
  return {
    label: rowLabel(island, row),
    selected: isRowSelected(island, row),
    visible: isRowVisible(island, row),
    layer: node && {
      id: node.id,
      name: node.name,
      locked: node.locked,
      size: node.type === 'TEXT' && `${Math.round(node.width)} × ${Math.round(node.height)}`,
      needsReview: needsReview(island, node.id),
      isProtected: isProtected(island, node.id),
      isFixed: fixedNodeIds(island).includes(node.id),
    },
  }
}

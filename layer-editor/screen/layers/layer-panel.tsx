/*
 * Shows the layer side panel: a search field, review filters when there are layers to review, and
 * the layer rows. The controls hold no state of their own; they write the search text and flags
 * into the island's store. `LayerTreeRoot` supplies the tree items and the select action through
 * its render function, and `LayerList` passes the items and the island through `filterLayerRows`
 * to get the rows it draws.
 */
import { Search } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { LayerTreeRoot, type LayerTreeSlot } from '../../../engine/view/layer-tree/layer-tree-root'
import { moveListFocus } from '../../../renderer/ui/arrow-key-focus'
import { Checkbox } from '../../../renderer/ui/fields/checkbox'
import { InlineField } from '../../../renderer/ui/fields/inline-field'
import { Icon } from '../../../renderer/ui/icon'
import { isSeparated, isSeparating } from '../../island/gates'
import { filterLayerRows } from '../../island/layer-list/filter-layer-rows'
import { hasReviewLayers } from '../../island/layer-list/review'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { SidePanel } from '../side-panel'
import { LayerListRow } from './layer-list-row'
import './layer-panel.css'

export function LayerPanel() {
  // Counts the nodes of the saved body, not the filtered rows, so typing a search leaves the
  // number in the heading unchanged.
  const layerCount = useIslandState((state) => state.savedBody.nodes.length)
  const canReview = useIslandValue(hasReviewLayers)
  return (
    <SidePanel panel="layers" detail={layerCount}>
      <div className="layer-filters">
        <SearchField />
        {canReview && <ReviewOptions />}
      </div>
      <LayerTreeRoot>
        {({ items, actions }) => <LayerList items={items} actions={actions} />}
      </LayerTreeRoot>
    </SidePanel>
  )
}

function SearchField() {
  const { store } = useIsland()
  const text = useIslandState((state) => state.layerSearchText)
  return (
    <InlineField
      prefix={<Icon of={Search} size="small" />}
      aria-label="搜索文字"
      placeholder="搜索文字"
      value={text}
      onChange={({ target }) => store.setState({ layerSearchText: target.value })}
    />
  )
}

/**
 * Each first entry is the name of a boolean in the store. `ReviewOptions` uses it to read and to
 * write the flag, so it must match the store's key exactly.
 */
const REVIEW_OPTIONS = [
  ['reviewOnly', '只看待校对'],
  ['reviewBoxesVisible', '位置框'],
] as const

/** The route's guide finds these controls by the data attribute and the class. */
function ReviewOptions() {
  const { store } = useIsland()
  // Has the order of `REVIEW_OPTIONS`, which lets the markup pair `checked[index]` with its
  // option.
  const checked = useIslandValue(() => REVIEW_OPTIONS.map(([flag]) => store.getState()[flag]))
  const isGuideReady = useIslandValue((island) => isSeparated(island) && !isSeparating(island))
  return (
    <div className="layer-review-options" data-review-guide-ready={isGuideReady}>
      {REVIEW_OPTIONS.map(([flag, label], index) => (
        <span key={flag} className="layer-tree-review-filter">
          <Checkbox
            size="compact"
            checked={checked[index]}
            onChange={({ target }) => store.setState({ [flag]: target.checked })}
          >
            {label}
          </Checkbox>
        </span>
      ))}
    </div>
  )
}

function LayerList({ items, actions }: Pick<LayerTreeSlot, 'items' | 'actions'>) {
  // An empty result replaces the whole list with a note, so the list element exists only while it
  // has rows.
  const rows = useIslandValue((island) => filterLayerRows(island, items))
  if (rows.length === 0)
    return <p className="layer-list-empty layer-editor-note">没有匹配的文字图层</p>
  return (
    <ul className="layer-list" aria-label="图层树" onKeyDown={moveRowFocus}>
      {rows.map((row) => (
        <LayerListRow key={row.key} row={row} select={actions.select} />
      ))}
    </ul>
  )
}

function moveRowFocus(event: KeyboardEvent<HTMLElement>): void {
  // Queried anew at every key press, so the focus moves through the rows now on display, in their
  // order on the page.
  moveListFocus(event, [...event.currentTarget.querySelectorAll<HTMLElement>('.layer-row-main')])
}

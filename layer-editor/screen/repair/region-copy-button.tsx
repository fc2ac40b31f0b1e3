/*
 * Shows a copy button for the selected region and places it by measuring the DOM after rendering.
 * The component decides when to measure, and positionRegionCopyButton turns the selection's canvas
 * coordinates into an offset within the stage. It finds the right image through the
 * data-region-surface attribute that RegionSurface sets, so the two must agree on that name.
 */
import { Copy } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { intersectBounds, rectToBounds } from '../../../engine/document/geometry/bounds'
import type { Size } from '../../../engine/document/records/point'
import { Button } from '../../../renderer/ui/button'
import type { RegionSelection } from '../../island/state'
import { copyableSelection, copySelectedRegion } from '../../repair/copy-region'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { useScreenElements } from '../screen-elements'
import { canvasHostLayout } from '../stage/canvas-host-layout'
import './region.css'

const SELECTION_GAP = 6
const STAGE_MARGIN = 8

/** Floats at the lower right corner of the selected region. */
export function RegionCopyButton() {
  const island = useIsland()
  const { stage } = useScreenElements()
  const selection = useIslandValue(copyableSelection)
  const copying = useIslandState((state) => state.copyingRegion)
  const button = useRef<HTMLButtonElement>(null)
  // The result is dropped on purpose: reading the layout here re-renders the button when the
  // layout changes, and the effect below then places it again. Without a selection the layout is
  // not read.
  useIslandValue(() => selection && canvasHostLayout(island))
  // It has no dependency list, so it measures after every render, including when the label changes
  // the button's width.
  useLayoutEffect(() => {
    if (!selection || !button.current || !stage.current) return
    const { canvas } = island.store.getState().currentDocument
    positionRegionCopyButton(button.current, stage.current, selection, canvas)
  })
  return (
    selection && (
      <Button
        ref={button}
        className="region-copy-button"
        size="compact"
        icon={Copy}
        busy={copying}
        onClick={() => copySelectedRegion(island)}
      >
        {copying ? '复制中…' : '复制'}
      </Button>
    )
  )
}

function positionRegionCopyButton(
  button: HTMLElement,
  stageElement: HTMLElement,
  { surface, rect }: RegionSelection,
  canvas: Size,
): void {
  const boundsOf = (selector: string) =>
    stageElement.querySelector(selector)?.getBoundingClientRect()
  const area = boundsOf(`[data-region-surface="${surface}"]`)
  // The selection's panel may be hidden.
  button.style.visibility = area ? '' : 'hidden'
  if (!area) return

  const stage = stageElement.getBoundingClientRect()
  const { width, height } = button.getBoundingClientRect()
  // Adds the gap and keeps the result inside the margins. With a limit of 500, a start of 100
  // gives 106, 498 gives 492 and -50 gives 8. The outer maximum wins if the stage is too small for
  // both margins.
  const keepOnStage = (start: number, limit: number) =>
    Math.max(STAGE_MARGIN, Math.min(start + SELECTION_GAP, limit - STAGE_MARGIN))
  // Scales canvas units to the displayed image. A region ending at 400 on a canvas 800 wide, shown
  // 400px wide from x 50, ends at 250 in the viewport.
  const right = area.x + ((rect.x + rect.width) / canvas.width) * area.width
  const bottom = area.y + ((rect.y + rect.height) / canvas.height) * area.height
  const x = keepOnStage(right - stage.x, stage.width - width)
  let y = keepOnStage(bottom - stage.y, stage.height - height)

  const zoomControls = boundsOf('.zoom-controls')
  const placed = rectToBounds({ x: stage.x + x, y: stage.y + y, width, height })
  // On overlap only y changes. With the controls 500px below the stage's top and a button 30px
  // high, y becomes 500 - 30 - 8 = 462.
  if (zoomControls && intersectBounds(placed, rectToBounds(zoomControls))) {
    y = Math.max(STAGE_MARGIN, zoomControls.y - stage.y - height - STAGE_MARGIN)
  }
  button.style.translate = `${Math.round(x)}px ${Math.round(y)}px`
}

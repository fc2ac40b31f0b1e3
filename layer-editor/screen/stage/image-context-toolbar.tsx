/*
 * Floats the separation and export buttons just above the selected image. The image's position is
 * worked out in two parts: `imageTopCenter` gives a point inside the canvas host from the editor's
 * state, and a layout effect adds the host's place on the stage, measured from the DOM. The effect
 * writes the result straight to the element's style, so moving the toolbar needs no second render.
 */
import { useLayoutEffect, useRef } from 'react'
import type { Point } from '../../../engine/document/records/point'
import { selectedImageSurface } from '../../island/gates'
import type { Island } from '../../island/island'
import type { Surface } from '../../island/state'
import { useIslandState, useIslandValue } from '../island-context'
import { currentCanvasHost, useScreenElements } from '../screen-elements'
import { SeparationButton } from '../separation/separation-button'
import { canvasHostLayout } from './canvas-host-layout'
import { ExportMenu } from './export-menu'
import './image-context-toolbar.css'

const GAP_ABOVE_IMAGE = 10
const SURFACE_NAMES: Record<Surface, string> = { source: '原图', reconstructed: '重建图' }

/** The actions on a whole image. It floats above the image while its background is selected. */
export function ImageContextToolbar() {
  const surface = useIslandValue(selectedImageSurface)
  // The toolbar is unmounted during a reveal and during a zoom preview, not just hidden, so it is
  // positioned afresh when it returns.
  const isIdle = useIslandState((state) => state.revealPhase === 'idle' && !state.zoomPreviewing)
  return surface && isIdle ? <FloatingActions surface={surface} /> : null
}

function FloatingActions({ surface }: { surface: Surface }) {
  const elements = useScreenElements()
  const toolbar = useRef<HTMLFieldSetElement>(null)
  const anchor = useIslandValue(imageTopCenter)
  // The value is dropped on purpose. The call subscribes to the state that moves the host, so that
  // a change renders again and the effect below measures anew.
  useIslandValue(canvasHostLayout)

  // This runs after every render, because only the DOM knows where the canvas host is.
  useLayoutEffect(() => {
    // Both rectangles are relative to the browser's viewport, so their difference is the host's
    // offset on the stage. With the host at x 300, the stage at 240 and the anchor at 220, `left`
    // is 280px. If either element is missing, the toolbar is hidden until a later render finds
    // both.
    const host = currentCanvasHost(elements)?.getBoundingClientRect()
    const stage = elements.stage.current?.getBoundingClientRect()
    const { style } = toolbar.current!
    style.visibility = host && stage ? '' : 'hidden'
    if (!host || !stage) return
    style.left = `${Math.round(host.x - stage.x + anchor.x)}px`
    style.top = `${Math.round(host.y - stage.y + anchor.y - GAP_ABOVE_IMAGE)}px`
  })

  return (
    <fieldset
      ref={toolbar}
      className="image-context-toolbar stage-card"
      aria-label={`${SURFACE_NAMES[surface]}图片操作`}
    >
      <SeparationButton />
      <ExportMenu />
    </fieldset>
  )
}

/** The point is in CSS pixels from the canvas host's top-left corner. */
function imageTopCenter({ editor, store }: Island): Point {
  const { adapter, viewportCrop } = store.getState()
  const { panX, panY, zoom } = editor.state
  // The zeros apply when the node doesn't exist. Node units are scaled by the zoom, while pan and
  // crop already are in CSS pixels: x 0, width 800, zoom 0.5, pan 20 and crop 0 give 0.5 * 400 +
  // 20 = 220.
  const { x = 0, y = 0, width = 0 } = editor.graph.getNode(adapter.protectedNodeId) ?? {}
  return {
    x: panX + viewportCrop.x + (x + width / 2) * zoom,
    y: panY + viewportCrop.y + y * zoom,
  }
}

/*
 * Shows the canvas element held in a repair canvas's store and lays a brush layer over it while
 * the canvas accepts input. The brush layer converts pointer positions to raster points and drives
 * the repair canvas in a fixed order: press, then extendStroke, then finishStroke, or
 * abandonStroke when the layer goes away. A ref holds the id of the pointer that owns the stroke,
 * so other pointers can move the cursor but cannot paint. React renders the brush size and the
 * sample marker, while the cursor position is written straight to the DOM.
 */
import { Plus } from 'lucide-react'
import { type CSSProperties, type PointerEvent, useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { Spinner } from '../../../renderer/ui/feedback/spinner'
import { Icon } from '../../../renderer/ui/icon'
import type { RepairSurface } from '../../island/state'
import { displayedZoom } from '../../island/workspace/zoom'
import { SIZE_SETTING } from '../../painting/brush'
import { toRasterPoint } from '../../painting/raster'
import { acceptsInput, type RepairCanvas } from '../../painting/repair-canvas'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import './background-repair-canvas.css'
import { percentBounds } from './percent-bounds'

const LABELS = {
  source: { canvasLabel: '原图编辑画布', loadingLabel: '正在载入原图…' },
  clean: { canvasLabel: '背景修复画布', loadingLabel: '正在载入背景图…' },
}

interface BackgroundRepairCanvasProps {
  surface: RepairSurface
  hidden: boolean
  /** The canvas's position and size in the canvas host, which it fills by default. */
  style?: CSSProperties
}

/** Shows a repair canvas and passes the pointer to it. */
export function BackgroundRepairCanvas({ surface, hidden, style }: BackgroundRepairCanvasProps) {
  const canvas = useIsland().repairCanvases[surface]
  const element = useStore(canvas.store, (state) => state.element)
  const ready = useStore(canvas.store, (state) => state.ready)
  // When this turns false the brush layer unmounts, and its cleanup abandons the stroke in
  // progress.
  const takesInput = useStore(canvas.store, acceptsInput)
  const overlayRaster = useIslandState((state) => state.overlayRaster)
  const displayScale = useIslandValue(displayedZoom)
  const host = useRef<HTMLDivElement>(null)
  // The element belongs to the store and not to React, so it is attached by hand to a host div
  // that has no React children. A layout effect does this before the browser paints. The cleanup
  // only detaches the element, which lets the same one be attached again on a later mount.
  useLayoutEffect(() => {
    if (element) host.current?.append(element)
    return () => element?.remove()
  }, [element])

  const { canvasLabel, loadingLabel } = LABELS[surface]
  return (
    <div className="repair-canvas" hidden={hidden} style={style}>
      <div
        ref={host}
        role="img"
        aria-label={canvasLabel}
        data-ready={ready ? '1' : '0'}
        data-display-scale={displayScale}
      />
      {surface === 'source' && overlayRaster && <img src={overlayRaster} alt="" />}
      {takesInput && <BrushLayer canvas={canvas} />}
      {!ready && (
        <p className="repair-canvas-loading stage-card" role="status">
          <Spinner size="small" />
          {loadingLabel}
        </p>
      )}
    </div>
  )
}

/** Takes the pointer and shows the brush. The cursor moves by its style, without a re-render. */
function BrushLayer({ canvas }: { canvas: RepairCanvas }) {
  const tool = useIslandState((state) => state.repairTool)
  const canvasSize = useIslandState((state) => state.currentDocument.canvas)
  // Each tool names its own size setting, so switching the tool also switches which stored size
  // the cursor shows.
  const brushSize = useStore(canvas.store, (state) => state[SIZE_SETTING[tool]])
  const samplePoint = useStore(canvas.store, (state) => state.samplePoint)
  const cursor = useRef<HTMLDivElement>(null)
  // Null between strokes. It equals no real pointer id, so moves and releases without an accepted
  // press are ignored.
  const strokePointerId = useRef<number>(null)
  // No pointerup would reach an unmounted layer.
  useLayoutEffect(() => () => canvas.abandonStroke(), [canvas])

  /** Returns the layer's bounds. */
  function moveCursor({ currentTarget, clientX, clientY }: PointerEvent) {
    const bounds = currentTarget.getBoundingClientRect()
    if (cursor.current) {
      cursor.current.style.translate = `${clientX - bounds.x}px ${clientY - bounds.y}px`
      cursor.current.hidden = false
    }
    return bounds
  }

  function onPointerDown(event: PointerEvent) {
    // moveCursor runs as an argument, before any check, so the cursor follows the pointer even
    // when the press is refused.
    const point = toRasterPoint(event, moveCursor(event), canvasSize)
    // A stroke needs the main button, a raster point and the consent of press. If press refuses,
    // no pointer id is recorded and later moves only shift the cursor.
    if (event.button !== 0 || !point || !canvas.press(tool, point, event.altKey)) return
    strokePointerId.current = event.pointerId
    // Capture keeps move and release events coming here after the pointer leaves the layer, so the
    // stroke can still be finished.
    event.currentTarget.setPointerCapture(event.pointerId)
  }

  function onPointerMove(event: PointerEvent) {
    const bounds = moveCursor(event)
    if (event.pointerId !== strokePointerId.current) return
    // One move event can stand for several merged ones. Reading them separately keeps the bends of
    // a fast stroke. Moves without a raster point are dropped by the flatMap: five moves with two
    // such points pass on three.
    const moves = event.nativeEvent.getCoalescedEvents()
    canvas.extendStroke(moves.flatMap((move) => toRasterPoint(move, bounds, canvasSize) ?? []))
  }

  // Serves both release and cancel, so a canceled pointer finishes its stroke and does not abandon
  // it.
  function onPointerEnd(event: PointerEvent) {
    if (event.pointerId !== strokePointerId.current) return
    strokePointerId.current = null
    canvas.finishStroke()
  }

  // A percentage keeps the cursor in scale at any zoom. A size of 40 on a canvas 800 wide gives
  // 5%, which is 20px on a layer shown 400px wide.
  const width = `${(brushSize / canvasSize.width) * 100}%`
  return (
    <div
      className="repair-brush-layer"
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={onPointerEnd}
      onPointerCancel={onPointerEnd}
      onPointerLeave={() => cursor.current?.toggleAttribute('hidden', true)}
    >
      {tool === 'clone' && samplePoint && (
        <div
          className="repair-sample-marker"
          style={percentBounds({ ...samplePoint, width: 0, height: 0 }, canvasSize)}
        >
          <Icon of={Plus} />
        </div>
      )}
      <div ref={cursor} className="repair-brush-cursor" style={{ width }} hidden />
    </div>
  )
}

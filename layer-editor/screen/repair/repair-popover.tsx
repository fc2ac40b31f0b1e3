/*
 * Shows the options of the active repair tool next to its toolbar button. The island decides which
 * tool and which surface are active, the surface selects the repair canvas, and the controls read
 * and write that canvas's store directly. Position is handled outside React: autoUpdate watches
 * the button and the popover and calls positionRepairPopover, which sets the style by hand.
 */
import { autoUpdate } from '@floating-ui/react'
import { useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../../renderer/ui/button'
import { Slider } from '../../../renderer/ui/fields/slider'
import { activeRepairSurface } from '../../island/gates'
import { WORKSPACE_LAYOUT } from '../../island/workspace/workspace-layout'
import { maxBrushSize, type RepairTool, SIZE_SETTING } from '../../painting/brush'
import { acceptsInput, type RepairCanvas } from '../../painting/repair-canvas'
import { activeRepairTool } from '../../repair/select-repair-tool'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { useScreenElements } from '../screen-elements'
import './repair-popover.css'

const BUTTON_GAP = 9
const TOOLBAR_LABELS = { source: '原图位图编辑工具', clean: '背景修复工具' }
/**
 * Shared by heal and clone. A range input counts its steps from the minimum, so these sizes run 8,
 * 10, 12 and so on up to the maximum.
 */
const PATCH_SLIDER = { caption: '笔刷', name: '笔刷大小', min: 8, step: 2 }
const SIZE_SLIDERS = {
  pencil: { caption: '粗细', name: '铅笔粗细', min: 1, step: 1 },
  eraser: { caption: '粗细', name: '橡皮擦粗细', min: 1, step: 1 },
  heal: PATCH_SLIDER,
  clone: PATCH_SLIDER,
}

/** The active repair tool's options, beside its button. They stay open while the user paints. */
export function RepairPopover() {
  const tool = useIslandValue(activeRepairTool)
  return tool && <ToolOptions tool={tool} />
}

function ToolOptions({ tool }: { tool: RepairTool }) {
  const surface = useIslandValue(activeRepairSurface)
  const canvas = useIsland().repairCanvases[surface]
  // Subscribes to the whole store because acceptsInput judges the full state, so any change in it
  // re-renders the options.
  const state = useStore(canvas.store)
  const { toolbar } = useScreenElements()
  const popoverRef = useRef<HTMLFieldSetElement>(null)
  useLayoutEffect(() => {
    const popover = popoverRef.current
    // The attribute is set by RepairToolButton. If it is renamed there, no button is found and the
    // popover is never positioned.
    const button = toolbar.current?.querySelector(`[data-repair-tool="${tool}"]`)
    if (!popover || !button) return
    // autoUpdate positions the popover at once and again on scrolling, resizing or layout shifts.
    // It returns its own cleanup, which must be returned here so that the old button is released
    // when the tool changes.
    return autoUpdate(button, popover, () => positionRepairPopover(popover, button))
  }, [toolbar, tool])

  // Depends on whether a sample exists. The resample button sets samplePoint to null, which brings
  // back the second hint.
  const cloneHint = state.samplePoint
    ? '已取样，拖动涂抹；按 Option/Alt 点击可重新取样'
    : '点击画布选择纹理取样点'
  return (
    <fieldset
      ref={popoverRef}
      className="repair-popover stage-card"
      style={{ width: WORKSPACE_LAYOUT.toolOptions }}
      aria-label={TOOLBAR_LABELS[surface]}
      title={tool === 'clone' ? cloneHint : undefined}
      disabled={!acceptsInput(state)}
    >
      {tool === 'pencil' && (
        <label>
          {'颜色 '}
          <input
            type="color"
            aria-label="铅笔颜色"
            value={state.pencilColor}
            onChange={({ target }) => canvas.store.setState({ pencilColor: target.value })}
          />
        </label>
      )}
      {tool === 'clone' && (
        <Button size="compact" onClick={() => canvas.store.setState({ samplePoint: null })}>
          重新取样
        </Button>
      )}
      <SizeRow canvas={canvas} tool={tool} />
    </fieldset>
  )
}

function SizeRow({ canvas, tool }: { canvas: RepairCanvas; tool: RepairTool }) {
  // The same key is used to read the size and to write it from the slider, so heal and clone can
  // share slider limits whatever setting each one maps to.
  const setting = SIZE_SETTING[tool]
  const size = useStore(canvas.store, (state) => state[setting])
  // The upper limit follows the size of the current document's canvas, while the lower limit and
  // the step are fixed per tool.
  const max = useIslandState((state) => maxBrushSize(state.currentDocument.canvas))
  const { caption, name, min, step } = SIZE_SLIDERS[tool]
  return (
    <>
      {caption}
      <Slider
        aria-label={name}
        aria-orientation="vertical"
        min={min}
        max={max}
        step={step}
        value={size}
        onChange={({ target }) => canvas.store.setState({ [setting]: target.valueAsNumber })}
      />
      <output>{size}px</output>
    </>
  )
}

/**
 * Anchors to the right edge and vertical middle of the button. A button with right 48, top 100 and
 * height 32 gives left 57 and top 116.
 */
function positionRepairPopover(popover: HTMLElement, button: Element): void {
  const { right, top, height } = button.getBoundingClientRect()
  popover.style.left = `${Math.round(right + BUTTON_GAP)}px`
  popover.style.top = `${Math.round(top + height / 2)}px`
}

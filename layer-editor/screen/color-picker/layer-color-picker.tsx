/*
 * Shows the current color on a button that opens the color panel in a popover. The wrapper around
 * the panel gives each new pointer or key press its own gesture key before the panel's controls
 * react to it. Every change then goes to the caller with the latest key, which ties together the
 * many changes of one drag.
 */
import { flip, shift } from '@floating-ui/react'
import { type CSSProperties, useRef } from 'react'
import { Popover } from '../../../renderer/ui/overlays/popover'
import type { PickerColor } from '../../text-style/picker-color'
import { usePickerPopover } from '../properties/use-picker-popover'
import './color-picker.css'
import { ColorPickerPanel } from './color-picker-panel'

const POPOVER_WIDTH = 320
const WINDOW_PADDING = 12
/**
 * `flip` changes sides only when the popover doesn't fit beside the button, not when it overflows
 * above or below. `shift` then moves it along both axes to keep 12 pixels to the edge, even if it
 * has to cover the button.
 */
const MIDDLEWARE = [
  flip({ padding: WINDOW_PADDING, crossAxis: false, flipAlignment: false }),
  shift({ padding: WINDOW_PADDING, crossAxis: true }),
]

interface LayerColorPickerProps {
  /** What is colored, such as "填充". */
  title: string
  /**
   * The panel starts from this color even when `mixedColors` is given.
   */
  value: PickerColor
  /** The colors to show instead of `value` when the selected characters have several. */
  mixedColors?: PickerColor[] | null
  /** All changes of one drag or key press have the same `gestureKey`. */
  onChange: (value: PickerColor, gestureKey: string) => void
}

export function LayerColorPicker({ title, value, mixedColors, onChange }: LayerColorPickerProps) {
  const { isOpen, opener, close, triggerProps } = usePickerPopover()
  // A ref, because a change can follow in the same event and must see the new key without waiting
  // for a render.
  const gestureKey = useRef('')
  // Called in the capture phase, since the saturation plane reports a color already on pointer
  // down. With a later call, that first change would carry the previous gesture's key. Repeats of
  // a held key don't get here, so a held arrow key remains one gesture.
  const startGesture = () => {
    gestureKey.current = crypto.randomUUID()
  }
  const swatchStyle = { '--swatch': colorBands(mixedColors ?? [value]) } as CSSProperties
  return (
    <>
      <button {...triggerProps} type="button" aria-label={`${title}颜色`} aria-haspopup="dialog">
        <span className="color-swatch" style={swatchStyle} />
        {mixedColors ? (
          <span className="color-picker-mixed">混合 · {mixedColors.length} 色</span>
        ) : (
          <>
            {value.color}
            <span className="color-picker-opacity layer-editor-note">
              {Math.round(value.opacity * 100)}%
            </span>
          </>
        )}
      </button>
      {isOpen && (
        <Popover
          opener={opener}
          label={`${title}颜色选择器`}
          content="controls"
          placement="left-start"
          middleware={MIDDLEWARE}
          width={POPOVER_WIDTH}
          onClose={close}
        >
          <div
            onPointerDownCapture={startGesture}
            onKeyDownCapture={({ repeat }) => repeat || startGesture()}
          >
            <ColorPickerPanel
              title={title}
              value={value}
              onChange={(color) => onChange(color, gestureKey.current)}
              onClose={close}
            />
          </div>
        </Popover>
      )}
    </>
  )
}

/** A CSS image of the colors side by side, in equal shares. */
function colorBands(colors: PickerColor[]): string {
  // For two colors the edges are 0.00%, 50.00% and 100.00%. Each color gets both its start and its
  // end as stops, so neighbors meet in a hard line instead of blending.
  const edge = (index: number) => `${((100 * index) / colors.length).toFixed(2)}%`
  const stops = colors.map(
    ({ color, opacity }, index) =>
      `rgb(from ${color} r g b / ${opacity}) ${edge(index)} ${edge(index + 1)}`,
  )
  return `linear-gradient(to right, ${stops.join(', ')})`
}

/*
 * Picks saturation and value together from the pointer's position in a rectangle, with two
 * visually hidden sliders that change one channel each from the keyboard.
 */
import type { PointerEvent } from 'react'
import { clamp } from '../../../renderer/ui/clamp'
import type { HsvColor } from '../../text-style/picker-color'

const KEYBOARD_SLIDERS = [
  ['s', '饱和度'],
  ['v', '明度'],
] as const

interface SaturationPlaneProps {
  value: HsvColor
  onChange: (changes: Partial<HsvColor>) => void
}

/** Saturation rises to the right and value to the top. */
export function SaturationPlane({ value, onChange }: SaturationPlaneProps) {
  function pick({ currentTarget, pointerId, clientX, clientY }: PointerEvent) {
    // Pointer capture doubles as the sign of a drag: plain hovering is ignored, and a drag goes on
    // outside the plane until the browser releases the capture on pointer up.
    if (!currentTarget.hasPointerCapture(pointerId)) return
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    // In a plane 200 wide and 100 high, a pointer 50 from the left and 25 from the top gives `s`
    // 0.25 and `v` 0.75. Positions outside stop at 0 or 1.
    onChange({
      s: clamp((clientX - left) / width, 0, 1),
      v: 1 - clamp((clientY - top) / height, 0, 1),
    })
  }

  return (
    <fieldset
      className="saturation-plane"
      aria-label="饱和度与明度"
      onPointerDown={(event) => {
        // Capturing comes before `pick`, which would otherwise return at once, so a press without
        // any movement also sets the color.
        if (event.button === 0) event.currentTarget.setPointerCapture(event.pointerId)
        pick(event)
      }}
      onPointerMove={pick}
    >
      <i style={{ left: `${value.s * 100}%`, top: `${(1 - value.v) * 100}%` }} />
      {KEYBOARD_SLIDERS.map(([channel, label]) => (
        <input
          key={channel}
          type="range"
          className="ov-visually-hidden"
          aria-label={label}
          value={Math.round(value[channel] * 100)}
          onChange={({ target }) => onChange({ [channel]: target.valueAsNumber / 100 })}
        />
      ))}
    </fieldset>
  )
}

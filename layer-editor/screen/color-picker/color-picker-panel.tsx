/*
 * Offers several ways to choose one color: a plane, a hue slider, an opacity slider, presets and
 * typed values. Whichever is used, `onChange` receives a complete color with its opacity. The
 * plane and the hue slider work in HSV while the value comes in as hex, so the panel keeps the
 * last chosen HSV beside it and converts on every change.
 */
import { X } from 'lucide-react'
import { type CSSProperties, useState } from 'react'
import { IconButton } from '../../../renderer/ui/icon-button'
import {
  colorPresetPalette,
  type HsvColor,
  hexToHsv,
  hsvToHex,
  type PickerColor,
} from '../../text-style/picker-color'
import { ColorValueFields } from './color-value-fields'
import { SaturationPlane } from './saturation-plane'

interface ColorControlProps {
  value: PickerColor
  onChange: (value: PickerColor) => void
}

interface ColorPickerPanelProps extends ColorControlProps {
  title: string
  onClose: () => void
}

export function ColorPickerPanel({ title, value, onChange, onClose }: ColorPickerPanelProps) {
  // A gray has no hue of its own, so the one that the user chose is kept here.
  const [chosen, setChosen] = useState(() => hexToHsv(value.color))
  // The kept HSV counts only while it still converts to the current hex. Dragging the saturation
  // to 0 at hue 200 gives a gray hex, but the hue slider stays at 200. After a preset or a change
  // from outside the two differ, and the hex is converted afresh.
  const hsv = toHex(chosen) === value.color ? chosen : hexToHsv(value.color)

  // Takes only the channels that change, `s` and `v` from the plane or `h` from the slider, and
  // fills in the others from the HSV now shown.
  function changeHsv(changes: Partial<HsvColor>) {
    const next = { ...hsv, ...changes }
    setChosen(next)
    onChange({ color: toHex(next), opacity: value.opacity })
  }

  // `--hue` is the current hue at full saturation and value, whatever the color itself is.
  const style = { '--color': value.color, '--hue': hsvToHex(hsv.h, 1, 1) } as CSSProperties
  return (
    <div className="color-picker-panel" style={style}>
      <header>
        {title}
        <IconButton icon={X} iconSize="small" label="关闭颜色选择器" onClick={onClose} />
      </header>
      <SaturationPlane value={hsv} onChange={changeHsv} />
      <input
        type="range"
        className="color-slider color-slider-hue"
        aria-label="色相"
        max={359}
        value={Math.round(hsv.h)}
        onChange={({ target }) => changeHsv({ h: target.valueAsNumber })}
      />
      <input
        type="range"
        className="color-slider color-slider-opacity"
        aria-label="透明度"
        value={Math.round(value.opacity * 100)}
        onChange={({ target }) =>
          onChange({ color: value.color, opacity: target.valueAsNumber / 100 })
        }
      />
      <QuickColors value={value} onChange={onChange} />
      <ColorValueFields value={value} onChange={onChange} />
    </div>
  )
}

function toHex({ h, s, v }: HsvColor): string {
  return hsvToHex(h, s, v)
}

/**
 * The transparent button keeps the color and sets only the opacity to 0, so raising the slider
 * brings the same color back. A preset sets the opacity to 1 as well. Presets count as pressed
 * only above opacity 0, so none is pressed together with the transparent button.
 */
function QuickColors({ value, onChange }: ColorControlProps) {
  return (
    <fieldset className="quick-colors" aria-label="快捷颜色">
      <button
        type="button"
        className="quick-color-transparent"
        aria-label="透明"
        title="透明"
        aria-pressed={value.opacity === 0}
        onClick={() => onChange({ color: value.color, opacity: 0 })}
      />
      {colorPresetPalette.map(({ name, color }) => (
        <button
          key={name}
          type="button"
          style={{ background: color }}
          aria-label={name}
          title={`${name} ${color}`}
          aria-pressed={value.color === color && value.opacity > 0}
          onClick={() => onChange({ color, opacity: 1 })}
        />
      ))}
    </fieldset>
  )
}

/*
 * A native range input that also tells its stylesheet how much of the track is filled.
 */
import type { ComponentProps, CSSProperties } from 'react'

import './slider.css'

type SliderProps = Omit<ComponentProps<'input'>, 'type' | 'value' | 'min' | 'max'> & {
  min: number
  max: number
  value: number
}

export function Slider({ min, max, value, ...rest }: SliderProps) {
  // 30 between 20 and 60 gives 25%. The check avoids a division by zero when both ends are equal.
  const filledPercent = max > min ? ((value - min) / (max - min)) * 100 : 0
  const style = { '--filled': `${filledPercent}%` } as CSSProperties
  return (
    <input
      {...rest}
      type="range"
      className="ov-slider"
      min={min}
      max={max}
      value={value}
      style={style}
    />
  )
}

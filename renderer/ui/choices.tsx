/*
 * Form controls for choosing a value, built on native inputs and buttons. None keeps state of its
 * own: the caller passes the current value and handles the change. The fixed `type` comes after
 * the spread props, so a caller can't turn a control into another kind of input.
 */
import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import './choices.css'

type CheckBoxProps = Omit<ComponentProps<'input'>, 'type' | 'size'> & {
  size?: 'ordinary' | 'compact'
  children: ReactNode
}

/**
 * The label wraps the input, so a press on the text toggles it and `children` gives it its name.
 */
export function CheckBox({ size = 'ordinary', children, ...rest }: CheckBoxProps) {
  return (
    <label className="ov-check" data-size={size}>
      <input {...rest} type="checkbox" />
      {children}
    </label>
  )
}

/** Names itself through `aria-label` or a label that points to its id. */
export function Switch(props: Omit<ComponentProps<'input'>, 'type'>) {
  return <input {...props} type="checkbox" role="switch" className="ov-switch" />
}

interface SegmentsProps<Value extends string> {
  label: string
  options: readonly { value: Value; label: string; disabled?: boolean }[]
  value: Value
  onChange: (value: Value) => void
}

/**
 * The option equal to `value` is the checked one; if none matches, none is checked. Option values
 * serve as keys and must be unique. A press on the checked option calls `onChange` again.
 */
export function Segments<Value extends string>(props: SegmentsProps<Value>) {
  return (
    <div className="ov-segments" role="radiogroup" aria-label={props.label}>
      {props.options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: a button keeps its own focus and press
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === props.value}
          disabled={option.disabled}
          onClick={() => props.onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}

type SliderProps = Omit<ComponentProps<'input'>, 'type' | 'value' | 'min' | 'max'> & {
  min: number
  max: number
  value: number
}

export function Slider({ min, max, value, ...rest }: SliderProps) {
  // The share of the track left of the thumb, for the stylesheet: 20 between 10 and 50 gives 25%.
  // An empty range gives 0 instead of dividing by zero.
  const done = max > min ? ((value - min) / (max - min)) * 100 : 0
  const style = { '--done': `${done}%` } as CSSProperties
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

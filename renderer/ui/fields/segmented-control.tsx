/*
 * Offers a few options as a row of buttons that are announced as radio buttons. The caller owns
 * the value.
 */
import './segmented-control.css'

interface SegmentedControlProps<Value extends string> {
  label: string
  options: readonly { value: Value; label: string; disabled?: boolean }[]
  value: Value
  onChange: (value: Value) => void
}

/**
 * The checked state is derived from `value` on each render, so a press shows only after the caller
 * has passed the new value back. Option values must be unique, as they are the keys.
 */
export function SegmentedControl<Value extends string>(props: SegmentedControlProps<Value>) {
  return (
    <div className="ov-segmented-control" role="radiogroup" aria-label={props.label}>
      {props.options.map((option) => (
        // biome-ignore lint/a11y/useSemanticElements: styled as buttons, and each one is a tab stop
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

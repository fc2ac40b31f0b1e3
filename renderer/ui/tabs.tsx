/*
 * Renders a tablist whose selection is owned by the caller: clicks and keys only report a value
 * through `onChange`, and the new `value` prop then moves the selected state and the tab stop.
 */
import type { KeyboardEvent, ReactNode } from 'react'
import './tabs.css'

interface TabsProps<Value extends string | number> {
  label: string
  tabs: readonly { value: Value; label: ReactNode }[]
  value: Value
  onChange: (value: Value) => void
  /** Gives each tab the id "<id>-<value>", for a panel's `aria-labelledby`. */
  id?: string
}

/** A single tab stop; the arrow keys, Home and End select another tab. */
export function Tabs<Value extends string | number>(props: TabsProps<Value>) {
  const { tabs, value, onChange, id } = props

  function onKeyDown(event: KeyboardEvent) {
    const current = tabs.findIndex((tab) => tab.value === value)
    // Adding the length keeps the left step from going negative: from the first of three tabs, (0
    // - 1 + 3) % 3 = 2, the last.
    const indexByKey: Record<string, number> = {
      ArrowRight: (current + 1) % tabs.length,
      ArrowLeft: (current - 1 + tabs.length) % tabs.length,
      Home: 0,
      End: tabs.length - 1,
    }
    const index = indexByKey[event.key]
    if (index === undefined) return
    event.preventDefault()
    // Buttons are matched to `tabs` by position, so a label must not contain a button of its own.
    event.currentTarget.querySelectorAll('button')[index]?.focus()
    onChange(tabs[index]!.value)
  }

  return (
    <div className="ov-tabs" role="tablist" aria-label={props.label} onKeyDown={onKeyDown}>
      {tabs.map((tab) => (
        <button
          key={tab.value}
          id={id && `${id}-${tab.value}`}
          type="button"
          role="tab"
          aria-selected={tab.value === value}
          tabIndex={tab.value === value ? 0 : -1}
          onClick={() => onChange(tab.value)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  )
}

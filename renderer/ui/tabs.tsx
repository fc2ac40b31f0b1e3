import type { KeyboardEvent, ReactNode } from 'react'
import './tabs.css'

interface TabsProps<Value extends string | number> {
  label: string
  tabs: readonly { value: Value; label: ReactNode }[]
  value: Value
  onChange: (value: Value) => void
  /** Begins the id of each tab, "<id>-<value>", so that a panel can name its tab. */
  id?: string
}

/** One tab stop; the arrow keys, Home and End choose another tab. */
export function Tabs<Value extends string | number>(props: TabsProps<Value>) {
  const { tabs, value, onChange, id } = props

  function onKeyDown(event: KeyboardEvent) {
    const current = tabs.findIndex((tab) => tab.value === value)
    const places: Record<string, number> = {
      ArrowRight: (current + 1) % tabs.length,
      ArrowLeft: (current - 1 + tabs.length) % tabs.length,
      Home: 0,
      End: tabs.length - 1,
    }
    const place = places[event.key]
    if (place === undefined) return
    event.preventDefault()
    event.currentTarget.querySelectorAll('button')[place]?.focus()
    onChange(tabs[place]!.value)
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

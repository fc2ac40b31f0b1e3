import type { ReactNode } from 'react'
import './tabs.css'

interface TabsProps<Value extends string | number> {
  label: string
  tabs: readonly { value: Value; label: ReactNode }[]
  value: Value
  onChange: (value: Value) => void
}

export function Tabs<Value extends string | number>(props: TabsProps<Value>) {
  return (
    <div className="ov-tabs" role="tablist" aria-label={props.label}>
      {props.tabs.map((tab) => (
        <button
          key={tab.value}
          type="button"
          role="tab"
          aria-selected={tab.value === props.value}
          onClick={() => props.onChange(tab.value)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  )
}

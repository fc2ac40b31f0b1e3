import type { ReactNode } from 'react'
import { InlineAlert } from './inline-alert'
import './page-state.css'
import { Spinner } from './spinner'

/** Fills a page or pane while its content loads. */
export function PageLoading({ text }: { text: string }) {
  return (
    <div className="ov-page-state ov-delayed" role="status">
      <Spinner />
      {text}
    </div>
  )
}

interface PageErrorProps {
  text: string
  /** The retry button. */
  children: ReactNode
}

/** Fills a page or pane whose content failed to load. */
export function PageError({ text, children }: PageErrorProps) {
  return (
    <div className="ov-page-state">
      <InlineAlert tone="error" plain>
        {text}
      </InlineAlert>
      {children}
    </div>
  )
}

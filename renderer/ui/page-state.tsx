import type { ReactNode } from 'react'
import { MessageLine } from './marks'
import './page-state.css'
import { Spinner } from './spinner'

/** Fills a page or pane while its content is on its way. */
export function PageLoading({ text }: { text: string }) {
  return (
    <div className="ov-page-state ov-late" role="status">
      <Spinner />
      {text}
    </div>
  )
}

interface PageFailureProps {
  text: string
  /** The button that tries again. */
  children: ReactNode
}

/** Stands in place of a content that could not be had. */
export function PageFailure({ text, children }: PageFailureProps) {
  return (
    <div className="ov-page-state">
      <MessageLine tone="bad" bare>
        {text}
      </MessageLine>
      {children}
    </div>
  )
}

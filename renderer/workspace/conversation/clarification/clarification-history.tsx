/*
 * Wraps past questions in a native `details` element, which starts closed because `open` isn't set
 * and lets the browser do the toggling, so no React state is needed.
 */
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon } from '../../../ui/icon'
import './clarification-history.css'

/** Past questions, collapsed to one line. */
export function ClarificationHistory({
  answered,
  children,
}: {
  answered: boolean
  children: ReactNode
}) {
  return (
    <details className="agent-clarification-history">
      <summary>
        <Icon of={ChevronRight} size="chevron" />
        历史追问 · {answered ? '已回答' : '已跳过'}
        <span>查看详情</span>
      </summary>
      <div className="agent-clarification-body">{children}</div>
    </details>
  )
}

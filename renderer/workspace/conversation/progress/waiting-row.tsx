/*
 * Renders the conversation row that stands in for work still under way, and counts the seconds it
 * has taken. WaitingRow holds the open state and the one running clock; it hands its props and the
 * elapsed seconds to WaitingDetails, which is mounted only while the row is open. When the last
 * poll failed, the title, icon and details stop claiming a current state, and a refresh button
 * appears. Refreshing and canceling go out through the callbacks in `workflow`, and their pending
 * flags come back in as props.
 */
import { Unplug } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import type { WorkflowJobStatus } from '../../../api/records/workflow-job'
import { Button } from '../../../ui/button'
import { Spinner } from '../../../ui/feedback/spinner'
import { Icon } from '../../../ui/icon'
import { DesignerRow } from '../designer-row'
import { TextToggle } from '../text-toggle'
import './waiting-row.css'

/**
 * The cancel button needs both `workflow.cancel` and this much waiting, so it is hidden at 119
 * seconds and shown at 120. Without `startedAt` the elapsed time stays 0 and the button never
 * appears.
 */
const SHOW_CANCEL_AFTER_SECONDS = 120

interface WaitingRowProps {
  avatar: ReactNode
  title: string
  detail?: string
  progress?: string
  /** The start time, in milliseconds since the epoch. */
  startedAt?: number
  /** Set for a workflow job on the service. */
  workflow?: {
    status?: WorkflowJobStatus
    /** The last poll failed. */
    interrupted: boolean
    refreshing: boolean
    onRefresh: () => void
    /** Set while the job is queued and can be canceled. */
    cancel?: { pending: boolean; onCancel: () => void }
  }
}

/** A one-line progress row with details behind a toggle. */
export function WaitingRow(props: WaitingRowProps) {
  const { avatar, title, workflow } = props
  const [open, setOpen] = useState(false)
  const detailsId = useId()
  const elapsed = useElapsedSeconds(props.startedAt)
  // A row without a workflow counts as not interrupted. Because this check is a const, it also
  // narrows `workflow`, which lets the refresh button read it without `?.`.
  const interrupted = workflow?.interrupted === true
  const statusTitle = interrupted ? '连接暂时中断，状态待确认' : title
  return (
    <DesignerRow
      avatar={avatar}
      className={`waiting-row ${workflow ? 'workflow-runtime-row' : ''}`}
      variant="sections"
      bubbleClassName={`waiting-bubble ${interrupted ? 'is-interrupted' : ''}`}
    >
      <header>
        {interrupted ? <Icon of={Unplug} size="small" /> : <Spinner size="small" />}
        <p role="status" title={statusTitle}>
          {statusTitle}
        </p>
        <TextToggle open={open} aria-controls={detailsId} onClick={() => setOpen(!open)}>
          {open ? '收起进度' : '查看进度'}
        </TextToggle>
        {interrupted && (
          <Button size="compact" disabled={workflow.refreshing} onClick={workflow.onRefresh}>
            {workflow.refreshing ? '查询中…' : '重新查询'}
          </Button>
        )}
        {workflow?.cancel && elapsed >= SHOW_CANCEL_AFTER_SECONDS && (
          <Button
            size="compact"
            aria-label="取消排队任务"
            disabled={workflow.cancel.pending}
            onClick={workflow.cancel.onCancel}
          >
            {workflow.cancel.pending ? '取消中...' : '取消'}
          </Button>
        )}
      </header>
      {open && <WaitingDetails {...props} id={detailsId} elapsed={elapsed} />}
    </DesignerRow>
  )
}

function WaitingDetails(props: WaitingRowProps & { id: string; elapsed: number }) {
  const { title, detail, progress, workflow } = props
  const details = useRef<HTMLDivElement>(null)
  // Runs once per mount, so opening the details scrolls them into view but the re-render each
  // second does not. `nearest` leaves the scroll position alone if they are already visible.
  useEffect(() => {
    // Keep the braces: `scrollIntoView` may return a promise, which is not a valid cleanup.
    details.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  const interrupted = workflow?.interrupted === true
  return (
    <div ref={details} id={props.id} className="waiting-details">
      <dl>
        <dt>任务状态</dt>
        <dd>{interrupted ? '状态待确认' : statusText(workflow?.status)}</dd>
        <dt>{interrupted ? '上次步骤' : '当前步骤'}</dt>
        <dd>
          <p>{title}</p>
          {detail && detail !== title && <p className="waiting-note">{detail}</p>}
          {progress && <p>{progress}</p>}
        </dd>
        <dt>已用时间</dt>
        <dd>已处理 {props.elapsed} 秒</dd>
      </dl>
      {interrupted && <p>当前无法确认最新状态，重新查询会获取已有任务的进度。</p>}
    </div>
  )
}

/**
 * A missing status, as in a row without a workflow, reads as in progress, like any status not
 * named here.
 */
function statusText(status: WorkflowJobStatus | undefined): string {
  if (status === 'queued') return '已进入队列，尚未开始执行'
  return status === 'cancel_requested' ? '正在安全取消' : '正在处理'
}

/** Whole seconds since `start` (epoch milliseconds). Without `start`, returns 0. */
function useElapsedSeconds(start: number | undefined): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!start) return
    // `now` may date from the first render if `start` arrives later; without this the count would
    // be stale until the first tick.
    setNow(Date.now())
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [start])
  // A start ahead of this machine's clock would give a negative count, so it shows 0. Otherwise
  // part seconds are dropped: 2900 ms gives 2.
  return start ? Math.max(0, Math.floor((now - start) / 1000)) : 0
}

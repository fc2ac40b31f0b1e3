/*
 * Shows one local image job as either a progress row or an outcome card. The job's counts go
 * through `localJobSummary`, whose flags choose the branch and the buttons offered, while the
 * wording also depends on the job's kind, its status and the props. Each button reports its action
 * name through `onAction`, so the card itself changes nothing about the job.
 */
import type { LocalImageJob } from '../../../contract/local-images'
import { parseServerTime } from '../../api/records/parse-server-time'
import { avatarFallbackImages } from '../../images/static-assets'
import { Avatar } from '../../ui/avatar'
import { Button } from '../../ui/button'
import { onSingleClick } from '../../ui/on-single-click'
import { isContentRejection } from '../conversation/classify-model-error'
import { ModelErrorMessage } from '../conversation/model-error-message'
import { WaitingRow } from '../conversation/progress/waiting-row'
import { StateCard } from '../conversation/state-card'
import './local-job-card.css'
import { type LocalJobAction, localJobSummary } from './local-job-summary'

interface LocalJobCardProps {
  job: LocalImageJob
  pending: boolean
  /** Whether continuing the job is the primary action; false if generating anew is. */
  isNextStep: boolean
  /** Other images have replaced the job's own, so it offers no actions. */
  replaced: boolean
  /** The image size can't be changed until the job has finished. */
  keepsSpec: boolean
  onAction: (action: LocalJobAction) => void
}

/** A local job's progress, or its outcome and the available actions. */
export function LocalJobCard(props: LocalJobCardProps) {
  const { job, pending, isNextStep, replaced, keepsSpec, onAction } = props
  const summary = localJobSummary(job)
  const { counts } = job
  const isOutcomeUnknown = job.status === 'outcome_unknown'
  const avatar = <Avatar src={avatarFallbackImages.ovAvatar} name="O" />
  // Shared builder for the three buttons, so all of them are disabled while `pending` is set.
  const action = (name: LocalJobAction, label: string, variant?: 'primary') => (
    <Button variant={variant} disabled={pending} onClick={onSingleClick(() => onAction(name))}>
      {label}
    </Button>
  )
  // This is `false` when nothing is queued or paused, and React renders nothing for `false`, so
  // both branches can insert it as it is.
  const cancel = summary.canCancel && action('cancel', '取消等待图片')

  // One running or queued item is enough for this branch, so errors of items that have already
  // failed stay hidden until the rest have stopped.
  if (summary.active) {
    return (
      <>
        <WaitingRow
          avatar={avatar}
          title={summary.title}
          detail={
            keepsSpec
              ? '正在调用本机图片模型，重试沿用原图片规格'
              : '正在调用本机图片模型，已完成的图片可立即查看'
          }
          progress={summary.progress}
          startedAt={parseServerTime(job.createdAt)}
        />
        {cancel && <div className="local-job-cancel">{cancel}</div>}
      </>
    )
  }
  // Items without an error contribute nothing, and equal messages collapse to one. Ten items
  // failing with the same text give a single message, and the text can then serve as a unique
  // React key below.
  const errors = [...new Set(job.items.flatMap((item) => item.error || []))]
  // A retried revision sends the same description again; other jobs send the current prompts.
  const isRetryFutile = job.kind === 'revision' && errors.some(isContentRejection)
  // A futile retry stays available but loses its emphasis. If paused and failed items coexist,
  // both resume and retry are shown and only retry can be primary, so there are never two primary
  // buttons.
  const primary = isNextStep && !isRetryFutile ? 'primary' : undefined
  return (
    <StateCard
      avatar={avatar}
      isError={counts.failed > 0 || counts.outcome_unknown > 0}
      title={summary.title}
    >
      {summary.progress && <p>{summary.progress}</p>}
      {counts.succeeded > 0 && <p>成功图片已保留，可在作品区查看。</p>}
      {keepsSpec && !isOutcomeUnknown && <p>重试沿用原图片规格，任务完成前暂不可修改。</p>}
      {counts.outcome_unknown > 0 && (
        <p>部分请求结果尚未确认，已停止自动重试。请先确认模型服务端的结果，避免重复调用。</p>
      )}
      {isOutcomeUnknown && job.kind === 'generation' && (
        <p>仍需要的图片，可在上方设计方案中重新生成。</p>
      )}
      {errors.map((error) => (
        <ModelErrorMessage key={error} message={error} isOwnModel />
      ))}
      {!replaced &&
        summary.canResume &&
        action('resume', '继续等待任务', summary.canRetry ? undefined : primary)}
      {!replaced && summary.canRetry && action('retry', '重试未完成图片', primary)}
      {!replaced && cancel}
    </StateCard>
  )
}

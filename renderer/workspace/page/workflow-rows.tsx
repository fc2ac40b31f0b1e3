/*
 * Turns the workflow state of a project into cards and waiting rows. `WorkflowRows` settles first
 * whether the project is retired, which replaces everything else with one notice. After that the
 * credits card, the error row and the progress row can appear side by side, since each reads its
 * own selector. The row for a local submission yields to the server job's row, and the buttons act
 * through the workspace's operations.
 */
import { RotateCw } from 'lucide-react'
import type { WorkflowJob } from '../../api/records/workflow-job'
import { Button } from '../../ui/button'
import { isUnderWay } from '../controller/select-activity'
import {
  canCancelJob,
  canRetryJob,
  isServerJobActive,
  jobErrorText,
  jobStartTime,
  lacksCredits,
  progressTargetCount,
} from '../controller/select-job'
import {
  areLocalJobsRunning,
  localFirstImages,
  localSubmission,
} from '../controller/select-local-images'
import { isRetired } from '../controller/select-project'
import { useWorkspace, useWorkspaceOperations } from '../controller/use-workspace'
import type { WorkspaceState } from '../controller/workspace-state'
import { DesignerRow } from '../conversation/designer-row'
import { ModelErrorMessage } from '../conversation/model-error-message'
import { StateCard } from '../conversation/state-card'
import { WaitingRow } from '../conversation/waiting-row'
import { workflowJobProgress } from '../conversation/workflow-job-progress'
import { openRecharge } from './open-recharge'
import { ShownDesignerAvatar } from './shown-designer-avatar'

/** Where the project's workflow stands: ended badly, at work, or out of sight. */
export function WorkflowRows() {
  const retired = useWorkspace(isRetired)
  const withoutCredits = useWorkspace(lacksCredits)
  // `runtime.failed` counts too, so the user can still refresh from the progress row when no job
  // is known to be active.
  const atWork = useWorkspace((state) => isServerJobActive(state) || state.runtime.failed)
  // This return has to stay below the hooks, since React needs the same hooks in the same order on
  // every render.
  if (retired) {
    return (
      <DesignerRow avatar={<ShownDesignerAvatar />} look="speech">
        <p>此项目使用的旧设计流程已停用，请新建项目继续。</p>
      </DesignerRow>
    )
  }
  return (
    <>
      {withoutCredits && (
        <StateCard
          avatar={<ShownDesignerAvatar />}
          className="desktop-workflow-insufficient-credits-row"
          title="积分不足"
        >
          <p>当前积分不足，请充值后再试。</p>
          <Button variant="primary" onClick={openRecharge}>
            去充值
          </Button>
          <RetryJobButton />
        </StateCard>
      )}
      <JobErrorRow />
      {atWork && <JobProgressRow />}
      <LocalSubmissionRow />
    </>
  )
}

function JobErrorRow() {
  const error = useWorkspace(jobErrorText)
  // The title is empty without a job, but that shows only if `jobErrorText` still returns a text.
  const title = useWorkspace(({ runtime: { job } }) => (job ? endingTitle(job) : ''))
  if (!error) return null
  return (
    <StateCard
      avatar={<ShownDesignerAvatar />}
      className="desktop-workflow-error-row"
      trouble
      title={title}
    >
      <ModelErrorMessage message={error} />
      <RetryJobButton variant="primary" />
    </StateCard>
  )
}

/**
 * Hides itself when the job cannot be retried, so callers need no check. The credits card passes
 * no variant, which leaves recharging as its one primary button.
 */
function RetryJobButton({ variant }: { variant?: 'primary' }) {
  const retryable = useWorkspace(canRetryJob)
  const retrying = useWorkspace((state) => isUnderWay(state, 'retryWorkflowJob'))
  const { retryWorkflowJob } = useWorkspaceOperations()
  if (!retryable) return null
  return (
    <Button variant={variant} icon={RotateCw} busy={retrying} onClick={retryWorkflowJob}>
      {retrying ? '重试中...' : '重试任务'}
    </Button>
  )
}

/**
 * Unknown and canceled outcomes win over the delivered count: canceled with 2 results still reads
 * as canceled. Only the remaining statuses look at the count, where 2 means partly delivered and 0
 * or null means failed.
 */
function endingTitle({ status, partial_result_count: delivered }: WorkflowJob): string {
  if (status === 'outcome_unknown') return '任务结果待确认'
  if (status === 'canceled') return '任务已取消'
  return delivered ? '部分作品已交付' : '任务执行失败'
}

function JobProgressRow() {
  const job = useWorkspace((state) => (isServerJobActive(state) ? state.runtime.job : undefined))
  const { failed, fetching } = useWorkspace((state) => state.runtime)
  const targetCount = useWorkspace(progressTargetCount)
  const startedAt = useWorkspace(jobStartTime)
  const cancelable = useWorkspace(canCancelJob)
  const canceling = useWorkspace((state) => isUnderWay(state, 'cancelWorkflowJob'))
  const { refetchRuntime, cancelWorkflowJob } = useWorkspaceOperations()
  // Stays undefined without an active job, and every progress field below then falls back or is
  // left out.
  const progress = job && workflowJobProgress(job, targetCount)
  return (
    <WaitingRow
      avatar={<ShownDesignerAvatar />}
      title={progress?.summary ?? '正在读取任务状态'}
      detail={progress?.detail}
      progress={progress?.progress}
      startedAt={startedAt}
      workflow={{
        status: job?.status,
        interrupted: failed,
        refreshing: fetching,
        onRefresh: refetchRuntime,
        cancel: cancelable ? { pending: canceling, onCancel: cancelWorkflowJob } : undefined,
      }}
    />
  )
}

/** Until the host's own job takes over. */
function LocalSubmissionRow() {
  const startedAt = useWorkspace(localSubmissionStart)
  // Read together with the target count: 2 images made of 5 give 2/5. The text is omitted while
  // the target is undefined, but a target of 0 would still be shown.
  const made = useWorkspace((state) => localFirstImages(state).length)
  const targetCount = useWorkspace(progressTargetCount)
  if (!startedAt) return null
  return (
    <WaitingRow
      avatar={<ShownDesignerAvatar />}
      title="正在生成图片"
      detail="正在调用本机图片模型"
      progress={targetCount === undefined ? undefined : `图片进度：${made}/${targetCount}`}
      startedAt={startedAt}
    />
  )
}

/**
 * Returns the start time only when no other row reports progress. Its first two conditions match
 * `atWork` in `WorkflowRows`, so a change to one needs the same change in the other. A missing
 * submission also gives undefined, which hides the row.
 */
function localSubmissionStart(state: WorkspaceState): number | undefined {
  const otherRowShows =
    isServerJobActive(state) || state.runtime.failed || areLocalJobsRunning(state)
  return otherRowShows ? undefined : localSubmission(state)?.startedAt
}

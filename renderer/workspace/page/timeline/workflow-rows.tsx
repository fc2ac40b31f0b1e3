/*
 * Draws the state of a project's workflow as rows in the timeline. A retired project gets a single
 * notice; otherwise the credits card, the error row and the waiting rows each follow their own
 * conditions on the workspace state. The two waiting rows exclude each other, because
 * `localSubmissionStart` gives no start time under the conditions that show the server job's row.
 * Retrying, canceling and refreshing go out through the workspace's operations.
 */
import { RotateCw } from 'lucide-react'
import type { WorkflowJob } from '../../../api/records/workflow-job'
import { Button } from '../../../ui/button'
import { isRequestPending } from '../../controller/selectors/activity'
import {
  canCancelJob,
  canRetryJob,
  hasNewerLocalVersion,
  isServerJobActive,
  jobErrorText,
  jobStartTime,
  lacksCredits,
  progressTargetCount,
} from '../../controller/selectors/job'
import {
  areLocalJobsRunning,
  canContinueGeneration,
  localInitialImages,
  localSubmission,
} from '../../controller/selectors/local-images'
import { isRetired, localConversation } from '../../controller/selectors/project'
import type { WorkspaceState } from '../../controller/state/workspace-state'
import { useWorkspace, useWorkspaceOperations } from '../../controller/use-workspace'
import { DesignerRow } from '../../conversation/designer-row'
import { ModelErrorMessage } from '../../conversation/model-error-message'
import { workflowJobProgress } from '../../conversation/progress/workflow-job-progress'
import { StateCard } from '../../conversation/state-card'
import { openRecharge } from '../open-recharge'
import { AssistantWaitingRow } from './assistant-waiting-row'
import { CurrentDesignerAvatar } from './current-designer-avatar'

/** The workflow's status: failed, running or unreachable. */
export function WorkflowRows() {
  const retired = useWorkspace(isRetired)
  const isOutOfCredits = useWorkspace(lacksCredits)
  // The recharge button loses its emphasis only if a newer local version exists and the local
  // conversation has no credit shortage of its own. With `insufficientCredits` true it is primary
  // whatever the versions are.
  const isRechargeNextStep = useWorkspace(
    (state) => localConversation(state).insufficientCredits || !hasNewerLocalVersion(state),
  )
  // A failed runtime shows the row even without an active job, because that row carries the
  // refresh action.
  const showsProgress = useWorkspace((state) => isServerJobActive(state) || state.runtime.failed)
  if (retired) {
    return (
      <DesignerRow avatar={<CurrentDesignerAvatar />} variant="speech">
        <p>此项目使用的旧设计流程已停用，请新建项目继续。</p>
      </DesignerRow>
    )
  }
  return (
    <>
      {isOutOfCredits && (
        <StateCard
          avatar={<CurrentDesignerAvatar />}
          className="desktop-workflow-insufficient-credits-row"
          title="积分不足"
        >
          <p>当前积分不足，请充值后再试。</p>
          <Button variant={isRechargeNextStep ? 'primary' : undefined} onClick={openRecharge}>
            去充值
          </Button>
          <RetryJobButton />
        </StateCard>
      )}
      <JobErrorRow />
      {showsProgress && <JobProgressRow />}
      <LocalSubmissionRow />
    </>
  )
}

function JobErrorRow() {
  const error = useWorkspace(jobErrorText)
  const title = useWorkspace(({ runtime: { job } }) => (job ? stoppedJobTitle(job) : ''))
  // Retrying is emphasized only when there is no other way forward: local generation cannot
  // continue and no newer local version exists. Otherwise the button stays, but plain.
  const isNextStep = useWorkspace(
    (state) => !canContinueGeneration(state) && !hasNewerLocalVersion(state),
  )
  if (!error) return null
  return (
    <StateCard
      avatar={<CurrentDesignerAvatar />}
      className="desktop-workflow-error-row"
      isError
      title={title}
    >
      <ModelErrorMessage message={error} />
      <RetryJobButton variant={isNextStep ? 'primary' : undefined} />
    </StateCard>
  )
}

/**
 * Both cards place this button without a check of their own, since it renders nothing when the job
 * cannot be retried.
 */
function RetryJobButton({ variant }: { variant?: 'primary' }) {
  const retryable = useWorkspace(canRetryJob)
  const retrying = useWorkspace((state) => isRequestPending(state, 'retryWorkflowJob'))
  const { retryWorkflowJob } = useWorkspaceOperations()
  if (!retryable) return null
  return (
    <Button variant={variant} icon={RotateCw} busy={retrying} onClick={retryWorkflowJob}>
      {retrying ? '重试中...' : '重试任务'}
    </Button>
  )
}

/**
 * The status is tested before the count, so a canceled job with 3 delivered images is still titled
 * as canceled. For other statuses a count of 2 gives the partly delivered title, while 0, null or
 * a missing count gives the failed one.
 */
function stoppedJobTitle({ status, partial_result_count: delivered }: WorkflowJob): string {
  if (status === 'outcome_unknown') return '任务结果待确认'
  if (status === 'canceled') return '任务已取消'
  return delivered ? '部分作品已交付' : '任务执行失败'
}

function JobProgressRow() {
  // A job that is no longer active is dropped here, so after a failure the row falls back to its
  // reading title instead of showing old progress.
  const job = useWorkspace((state) => (isServerJobActive(state) ? state.runtime.job : undefined))
  const { failed, fetching } = useWorkspace((state) => state.runtime)
  const targetCount = useWorkspace(progressTargetCount)
  const startedAt = useWorkspace(jobStartTime)
  const cancelable = useWorkspace(canCancelJob)
  const canceling = useWorkspace((state) => isRequestPending(state, 'cancelWorkflowJob'))
  const { refetchRuntime, cancelWorkflowJob } = useWorkspaceOperations()
  const progress = job && workflowJobProgress(job, targetCount)
  return (
    <AssistantWaitingRow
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

/** The waiting row of a local generation, shown until the host's job card replaces it. */
function LocalSubmissionRow() {
  const startedAt = useWorkspace(localSubmissionStart)
  const generatedCount = useWorkspace((state) => localInitialImages(state).length)
  // Without a known target the progress text is left out; with 1 image made and a target of 4 it
  // ends in 1/4.
  const targetCount = useWorkspace(progressTargetCount)
  if (!startedAt) return null
  return (
    <AssistantWaitingRow
      title="正在生成图片"
      detail="正在调用本机图片模型"
      progress={
        targetCount === undefined ? undefined : `图片进度：${generatedCount}/${targetCount}`
      }
      startedAt={startedAt}
    />
  )
}

/**
 * The first two conditions repeat `showsProgress` in `WorkflowRows` and must stay in step with it,
 * or two waiting rows could appear together. Running local jobs suppress this row as well.
 */
function localSubmissionStart(state: WorkspaceState): number | undefined {
  const hasOtherProgressRow =
    isServerJobActive(state) || state.runtime.failed || areLocalJobsRunning(state)
  return hasOtherProgressRow ? undefined : localSubmission(state)?.startedAt
}

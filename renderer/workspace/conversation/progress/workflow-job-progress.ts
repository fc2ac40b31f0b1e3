/*
 * Turns a workflow job into the texts of its waiting row. The node name is split into a step and
 * an occurrence, the workflow name selects a label table, and image request counts, if any is
 * nonzero, take precedence over the step's label. A queued job returns before any of this.
 */
import type { ImageRequestCounts, WorkflowJob } from '../../../api/records/workflow-job'
import { WORKFLOW_NODE_LABELS } from './workflow-node-labels'

export interface WorkflowProgress {
  /** The title of the waiting row. */
  readonly summary: string
  readonly detail?: string
  readonly progress?: string
}

/** The progress texts of a running job. */
export function workflowJobProgress(job: WorkflowJob, targetCount?: number): WorkflowProgress {
  if (job.status === 'queued') return { summary: '正在排队' }
  // `generate_images:3` gives the step `generate_images` and the occurrence `3`. The defaults
  // cover a missing part, as in `deliver`.
  const [node = '', occurrence = ''] = splitOnce(job.current_node ?? '')
  const kind = workflowKind(job)
  const counts = nonEmptyCounts(job.image_request_counts)
  // The label tables have no entry for `generate_images` or `revise`; those get their text from
  // occurrenceLabel. A step found in neither place leaves the label undefined, and the general
  // texts below apply.
  const label =
    occurrenceLabel(kind, node, occurrence, targetCount) ?? WORKFLOW_NODE_LABELS[kind][node]
  // A cancel request replaces the summary only; the detail still tells which step is running.
  return {
    summary:
      job.status === 'cancel_requested'
        ? '正在安全取消'
        : (imageStatus(job, node, counts) ??
          label ??
          (job.required_capability === 'image' ? '正在生成图片' : '正在处理中')),
    detail: counts ? countsText(counts) : (label ?? '正在处理中，请稍候'),
    progress:
      kind === 'generation' && targetCount !== undefined
        ? `图片进度：${job.partial_result_count ?? 0}/${targetCount}`
        : undefined,
  }
}

function splitOnce(node: string): string[] {
  const colon = node.indexOf(':')
  return colon < 0 ? [node] : [node.slice(0, colon), node.slice(colon + 1)]
}

export function workflowKind(job: WorkflowJob): keyof typeof WORKFLOW_NODE_LABELS {
  switch (job.workflow_name) {
    case 'project_intake_v2':
      return 'intake'
    case 'generation_v2':
      return 'generation'
    case 'designer_session_v3':
      // Only the `final` phase counts as generation. In any other phase `generate_images` gets no
      // image number, and there is no progress text.
      return job.phase_key === 'final' ? 'generation' : 'common'
    case 'revision_v2':
      return 'revision'
    case 'prompt_regeneration_v2':
      return 'promptRegeneration'
    default:
      return 'common'
  }
}

function occurrenceLabel(
  kind: keyof typeof WORKFLOW_NODE_LABELS,
  node: string,
  occurrence: string,
  targetCount: number | undefined,
): string | undefined {
  // An empty or non-numeric occurrence, such as `x`, must not reach the text, so those cases use
  // wording without a number.
  const numbered = /^\d+$/.test(occurrence)
  if (kind === 'revision' && node === 'revise') {
    return numbered ? `正在修改第 ${occurrence} 张图片` : '正在生成修改版本'
  }
  if ((kind === 'generation' || kind === 'promptRegeneration') && node === 'generate_images') {
    if (!numbered) return '正在生成图片'
    // Occurrence 3 with a target of 4 reads `3/4`; without a target it is just `3`.
    const position = targetCount === undefined ? occurrence : `${occurrence}/${targetCount}`
    return `正在生成第 ${position} 张图片`
  }
  return undefined
}

function nonEmptyCounts(
  counts: ImageRequestCounts | null | undefined,
): ImageRequestCounts | undefined {
  // Counts that are all zero are treated as absent, so the step's label is shown instead of a row
  // of zeros.
  return counts && Object.values(counts).some(Boolean) ? counts : undefined
}

function countsText(counts: ImageRequestCounts): string {
  return [
    `排队 ${counts.queued}`,
    `运行 ${counts.running}`,
    `成功 ${counts.succeeded}`,
    `失败 ${counts.failed}`,
    `取消 ${counts.canceled}`,
    `待确认 ${counts.outcome_unknown}`,
  ].join(' · ')
}

function imageStatus(
  job: WorkflowJob,
  node: string,
  counts: ImageRequestCounts | undefined,
): string | undefined {
  const isImageNode = ['generate_images', 'generate_images_batch', 'revise'].includes(node)
  // The node is checked too, so that counts still present during a later step such as `deliver`
  // don't hide that step's title.
  if (job.required_capability !== 'image' || !isImageNode || !counts) return undefined
  if (counts.running > 1) return `正在同时生成 ${counts.running} 张图片`
  if (counts.running === 1) return '正在生成图片'
  if (counts.outcome_unknown > 0) return '正在确认图片结果'
  if (counts.queued > 0) return '图片正在排队'
  // Reached when nothing is running, unconfirmed or queued, so the requests left have succeeded,
  // failed or been canceled.
  return '正在整理生成结果'
}

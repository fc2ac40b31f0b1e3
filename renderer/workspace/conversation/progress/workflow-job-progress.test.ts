/*
 * Checks the texts built for a job, one table row per case. Each row overrides fields of a running
 * `generation_v2` job, and the target count is 4 throughout, so a progress text is expected unless
 * the job is queued or its workflow is not treated as generation.
 */
import { expect, test } from 'vitest'
import type { WorkflowJob } from '../../../api/records/workflow-job'
import { workflowJobProgress } from './workflow-job-progress'

/**
 * Two running requests decide the title even though one is queued and one has succeeded.
 */
const counts = { queued: 1, running: 2, succeeded: 1, failed: 0, canceled: 0, outcome_unknown: 0 }
const COUNTS_TEXT = '排队 1 · 运行 2 · 成功 1 · 失败 0 · 取消 0 · 待确认 0'

test.each<[job: Partial<WorkflowJob>, summary: string, detail?: string, progress?: string]>([
  [{ status: 'queued', current_node: 'deliver' }, '正在排队'],
  [
    { current_node: 'generate_images:3', partial_result_count: 2 },
    '正在生成第 3/4 张图片',
    '正在生成第 3/4 张图片',
    '图片进度：2/4',
  ],
  [{ current_node: 'generate_images:x' }, '正在生成图片', '正在生成图片', '图片进度：0/4'],
  [
    {
      current_node: 'generate_images_batch',
      required_capability: 'image',
      image_request_counts: counts,
    },
    '正在同时生成 2 张图片',
    COUNTS_TEXT,
    '图片进度：0/4',
  ],
  [
    { status: 'cancel_requested', current_node: 'deliver' },
    '正在安全取消',
    '正在整理交付结果',
    '图片进度：0/4',
  ],
  [
    { workflow_name: 'designer_session_v3', phase_key: 'draft', current_node: 'generate_images' },
    '正在处理中',
    '正在处理中，请稍候',
  ],
  [
    { workflow_name: 'revision_v2', current_node: 'revise:2' },
    '正在修改第 2 张图片',
    '正在修改第 2 张图片',
  ],
  [
    { workflow_name: 'project_intake_v2', current_node: 'reserve' },
    '正在确认积分额度',
    '正在确认积分额度',
  ],
])('describes the progress of a job with %o', (job, summary, detail, progress) => {
  const running = { id: 'job', status: 'running', workflow_name: 'generation_v2', ...job } as const
  // `toEqual` ignores undefined properties, so the queued job, which returns a summary alone,
  // matches a row without detail and progress.
  expect(workflowJobProgress(running, 4)).toEqual({ summary, detail, progress })
})

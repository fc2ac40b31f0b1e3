/*
 * Derives a job's title, progress text and permitted actions purely from its per-status item
 * counts. Nothing is stored, so the same counts give the same summary.
 */
import type { LocalImageItemStatus, LocalImageJob } from '../../../contract/local-images'

export type LocalJobAction = 'resume' | 'retry' | 'cancel'

interface LocalJobSummary {
  readonly title: string
  readonly progress: string
  readonly active: boolean
  readonly canResume: boolean
  readonly canRetry: boolean
  readonly canCancel: boolean
}

/**
 * The order here is the order in the progress text, and zero counts are left out: two succeeded
 * and one failed read "已完成 2 张 · 失败 1 张".
 */
const COUNT_LABELS: readonly (readonly [status: LocalImageItemStatus, label: string])[] = [
  ['queued', '排队'],
  ['running', '生成中'],
  ['succeeded', '已完成'],
  ['failed', '失败'],
  ['canceled', '已取消'],
  ['outcome_unknown', '待确认'],
  ['paused', '已暂停'],
]

/** A local job's status texts and available actions. */
export function localJobSummary(job: Pick<LocalImageJob, 'counts'>): LocalJobSummary {
  const { counts } = job
  const active = counts.running + counts.queued > 0
  const unfinished = counts.failed + counts.canceled > 0
  // One item with an unknown outcome blocks retry for the whole job, though paused items can still
  // be resumed.
  return {
    title: jobTitle(counts),
    progress: COUNT_LABELS.filter(([status]) => counts[status] > 0)
      .map(([status, label]) => `${label} ${counts[status]} 张`)
      .join(' · '),
    active,
    canResume: !active && counts.paused > 0,
    canRetry: !active && counts.outcome_unknown === 0 && unfinished,
    canCancel: counts.queued + counts.paused > 0,
  }
}

/**
 * The first match wins, so an unknown outcome hides even running items. The last line is reached
 * only when every other status is zero.
 */
function jobTitle(counts: LocalImageJob['counts']): string {
  if (counts.outcome_unknown > 0) return '部分请求结果待确认'
  if (counts.running > 0) return '正在生成图片'
  if (counts.queued > 0) return '正在排队'
  if (counts.paused > 0) return '任务已暂停，等待手动恢复'
  if (counts.succeeded > 0 && counts.failed + counts.canceled > 0) return '部分作品已交付'
  if (counts.failed > 0) return '任务执行失败'
  if (counts.canceled > 0) return '任务已取消'
  return '本机作品已交付'
}

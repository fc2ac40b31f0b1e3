/*
 * Tests how images and jobs are grouped, and how a local job's counts are summed up. Small helpers
 * build records with only the fields these cases need and cast the local ones to their full types,
 * so the compiler won't notice if the grouping starts to read another field. Times are given as
 * minutes after 08:00, and the clock offset is fixed at 0.
 */
import { expect, test } from 'vitest'
import type { LocalGeneration, LocalImageJob } from '../../../contract/local-images'
import type { ImageVariant } from '../../api/records/image-variant'
import { buildImageGroups } from './build-image-groups'
import { localJobSummary } from './local-job-summary'

/**
 * Takes one digit only, 0 to 9; a 10 would produce `08:010:00`.
 */
const at = (minute: number) => `2026-03-01T08:0${minute}:00`

function variant(id: string, minute: number, rest: Partial<ImageVariant> = {}): ImageVariant {
  return { id, image_url: `https://images.example/${id}`, created_at: at(minute), ...rest }
}

/**
 * Local stamps end in `Z` while service stamps name no zone; the expected order relies on both
 * being read as the same clock.
 */
function local(id: string, minute: number, rest: Partial<LocalGeneration> = {}): LocalGeneration {
  const image = {
    id,
    kind: 'generation',
    planIndex: 1,
    createdAt: `${at(minute)}.000Z`,
    prompt: id,
  }
  return { ...image, ...rest } as LocalGeneration
}

/**
 * The workflow must match the marker that promptRegenerationBatch looks for, or the variant would
 * count as a first generation.
 */
const regenerated = (batch: string) => ({
  generation_params_json: {
    workflow: 'product_main_image_v1_prompt_regeneration',
    regeneration_batch_id: batch,
  },
})

/**
 * Concerns image 2, so a later revision of image 1 does not repeat it.
 */
function failedRevision(minute: number): LocalImageJob {
  const job = { id: 'job', kind: 'revision', status: 'failed', items: [{ planIndex: 2 }] }
  return { ...job, updatedAt: at(minute) } as LocalImageJob
}

function groupsOf(
  variants: ImageVariant[],
  localImages: LocalGeneration[],
  localJobs: LocalImageJob[] = [],
) {
  return buildImageGroups({ variants, localImages, localJobs, apiBaseUrl: '', clockOffset: 0 })
}

test('groups images chronologically and numbers server and local revisions together', () => {
  // The input is out of order on purpose: `local-2` precedes `local-1`, and the first image of
  // batch `b` is newer than the second.
  const groups = groupsOf(
    [
      variant('first', 0),
      variant('regenerated-1', 4, regenerated('b')),
      variant('regenerated-2', 3, regenerated('b')),
      variant('revised', 5, { source_variant_id: 'first' }),
    ],
    [
      local('local-2', 1, { planIndex: 2 }),
      local('local-1', 2),
      local('local-regenerated', 4, { kind: 'prompt_regeneration', regenerationBatchId: 'c' }),
      local('local-revised', 5, { kind: 'revision', displayPrompt: '再亮一点' }),
    ],
    [failedRevision(1)],
  )
  const summaries = groups.map((group) =>
    group.kind === 'delivery'
      ? [group.context, ...group.images.map((image) => `${image.id} V${image.version_index}`)]
      : [group.id],
  )
  // Batch `b` is placed by its earliest image, minute 3, ahead of the local batch at minute 4, yet
  // its images keep their input order. `local-revised` is V3 because it and `local-regenerated`
  // are two later batches of image 1 on top of the first version.
  expect(summaries).toEqual([
    [undefined, 'first V1', 'local-1 V1', 'local-2 V1'],
    ['local-job-job'],
    ['提示词重生成', 'regenerated-1 V1', 'regenerated-2 V1'],
    ['提示词重生成', 'local-regenerated V2'],
    ['第 1 轮图片修改', 'revised V1'],
    ['第 2 轮图片修改', 'local-revised V3'],
  ])
  // `displayPrompt` wins over `prompt`, which the helper sets to the image's id.
  expect(groups.at(-1)).toMatchObject({ local: true, request: { text: '再亮一点' } })
})

// The job fails at minute 1. The rows vary the source of the later image, its time and its number;
// only a newer image with the same number counts.
test.each<[success: string, variants: ImageVariant[], images: LocalGeneration[], boolean]>([
  ['by an own model', [], [local('revised', 2, { kind: 'revision', planIndex: 2 })], true],
  [
    'by the service',
    [variant('revised', 2, { source_variant_id: 'first', direction_image_index: 2 })],
    [],
    true,
  ],
  ['before it', [], [local('revised', 0, { kind: 'revision', planIndex: 2 })], false],
  ['with another image', [], [local('revised', 2, { kind: 'revision', planIndex: 1 })], false],
])(
  'whether a failed revision was repeated, after a success %s',
  (_, variants, images, isRepeated) => {
    const groups = groupsOf(variants, images, [failedRevision(1)])
    expect(groups.find(({ kind }) => kind === 'local-job')).toMatchObject({ isRepeated })
  },
)

test("a local revision continues the service's versions", () => {
  const groups = groupsOf(
    [variant('first', 0), variant('second', 1, { version_index: 2, source_variant_id: 'first' })],
    [local('third', 2, { kind: 'revision', sourceImageId: 'second' })],
  )
  expect(groups.at(-1)).toMatchObject({ images: [{ id: 'third', version_index: 3 }] })
})

test('labels a first generation that exists only locally', () => {
  // With no service image in the group, the card is marked as local and says so in its context.
  const [group] = groupsOf([], [local('local', 1)])
  expect(group).toMatchObject({ context: '桌面端生成完成 · 仅保存在本机', local: true })
})

/**
 * Zero for each count, so that a table row names only those it is about.
 */
const NONE = {
  queued: 0,
  running: 0,
  succeeded: 0,
  failed: 0,
  canceled: 0,
  outcome_unknown: 0,
  paused: 0,
}

// The last column lists the flags expected to be true. A failure beside successes can be retried,
// but one beside an unconfirmed request offers no action.
test.each([
  [{ succeeded: 2, failed: 1 }, '部分作品已交付', '已完成 2 张 · 失败 1 张', 'canRetry'],
  [{ failed: 1, outcome_unknown: 1 }, '部分请求结果待确认', '失败 1 张 · 待确认 1 张', ''],
  [{ paused: 2 }, '任务已暂停，等待手动恢复', '已暂停 2 张', 'canResume canCancel'],
  [{ queued: 1, running: 1 }, '正在生成图片', '排队 1 张 · 生成中 1 张', 'active canCancel'],
])('summarizes a local job with %o', (counts, title, progress, actions) => {
  const summary = localJobSummary({ counts: { ...NONE, ...counts } })
  expect(summary).toMatchObject({ title, progress })
  // Collects the flags that are exactly `true`, in the order of the summary's properties. An extra
  // true flag, or a changed property order, therefore fails the comparison.
  const available = Object.entries(summary).filter(([, value]) => value === true)
  expect(available.map(([name]) => name).join(' ')).toBe(actions)
})

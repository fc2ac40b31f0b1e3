/*
 * Builds a project in a chosen state by driving the workflow functions instead of writing the
 * state by hand. `seedProject` starts from a brief, `advanceToState` steps as far as the state
 * asks, and then the ending, extra messages, expiry, job time and overrides are applied before the
 * record is stored. The steps share a context with its own clock and its own `routing` and
 * `questions`, so seeding doesn't touch those two settings of the service.
 */
import type { RoutingForm } from '../designers/routing'
import { isActive } from '../projects/job'
import type { Project } from '../projects/project'
import type { ProjectRecord } from '../projects/project-record'
import { selectDirection } from '../projects/select-direction'
import type { ServiceContext } from '../records/service-context'
import { readServiceTime, serviceTime } from '../records/service-time'
import type { QuestionForm } from '../records/settings'
import { answerQuestions } from '../workflow/answer-questions'
import { endJob, type JobEnding } from '../workflow/end-job'
import { generateImages } from '../workflow/generate-images'
import { regenerateImage } from '../workflow/regenerate-image'
import { reportLocalImages } from '../workflow/report-local-images'
import { reviseImage } from '../workflow/revise-image'
import { startFromBrief } from '../workflow/start-from-brief'
import { stepWorkflow } from '../workflow/steps'
import { addConversation } from './add-conversation'
import { toLegacyContract } from './to-legacy-contract'

export interface ProjectSeed {
  state:
    | 'queued'
    | 'intake'
    | 'designer_choice'
    | 'questions'
    | 'directions'
    | 'ready'
    | 'generating'
    | 'delivered'
    | 'delivered_locally'
    | 'revising'
    | 'regenerating'
  brief?: string
  designerId?: string
  imageCount?: number | 'auto'
  assetIds?: string[]
  /** The routing result for the state "designer_choice". */
  routing?: RoutingForm
  /** The rounds of the state "questions"; all but the last one are answered. */
  questions?: QuestionForm[]
  /** "legacy": plans without a manifest; "direct": one prompt for all images. */
  contract?: 'unified' | 'legacy' | 'direct'
  /** Number of images already finished in the state "generating". */
  finishedImages?: number
  /** How the job that runs in `state` ends. */
  ending?: JobEnding
  /** How long the job has run or waited. */
  elapsedSeconds?: number
  /** Number of extra messages in the conversation. */
  messages?: number
  /** Number of images past their retention period. */
  expiredImages?: number
  hoursAgo?: number
  /** Overrides applied last, such as `workflow_retired`. */
  project?: Partial<Project>
}

const DEFAULT_BRIEF =
  '给我们的柿饼礼盒做一组秋季主图，一共四张。标题用“柿柿如意”，想要有节气感，画面干净，不要堆促销字。'
const MONTH_MS = 31 * 24 * 60 * 60_000

/** Creates a project and advances it to `seed.state` through the real workflow steps. */
export function seedProject(
  service: ServiceContext,
  ownerId: string,
  seed: ProjectSeed,
): ProjectRecord {
  const context = seedContext(service, seed)
  const record = startFromBrief(context, ownerId, {
    brief: seed.brief ?? DEFAULT_BRIEF,
    designer_id: seed.designerId ?? 'qinghe',
    target_image_count: seed.imageCount ?? 4,
    asset_ids: seed.assetIds ?? [],
    image_resolution_tier: '1K',
    image_aspect_ratio: '3:4',
    image_width: 864,
    image_height: 1152,
  })
  // Set before the first step, so that the whole workflow runs with it.
  if (seed.contract === 'direct') record.intake.direct = 'ready'
  advanceToState(context, record, seed)
  if (seed.ending) endJob(record, seed.ending)

  addConversation(context, record, seed.messages ?? 0)
  // Counted from the start of the list: with `expiredImages` 2, the first two variants move back
  // 31 days.
  for (const variant of record.project.variants.slice(0, seed.expiredImages ?? 0)) {
    variant.created_at = serviceTime(new Date(readServiceTime(variant.created_at) - MONTH_MS))
  }
  if (record.job) {
    const elapsed = (seed.elapsedSeconds ?? 0) * 1000
    // Uses the service's clock, not the seed's, so `elapsedSeconds` 90 means 90 seconds before now
    // even when `hoursAgo` is set.
    record.job.startedAt = new Date(service.now().getTime() - elapsed).toISOString()
  }
  Object.assign(record.project, seed.project)
  return service.records.projects.put(record)
}

/**
 * Walks the states in workflow order and returns at the wanted one, so each check must stay before
 * the call that leaves its state.
 */
function advanceToState(context: ServiceContext, record: ProjectRecord, seed: ProjectSeed): void {
  const { project } = record
  const { state, questions = [], finishedImages = 0 } = seed
  const step = () => stepWorkflow(context, record)
  const stepUntilIdle = () => {
    while (isActive(record.job)) step()
  }
  // A function, because the manifest must be read at the time of each request; it may not exist
  // yet when this line runs.
  const manifest = () => ({ expected_manifest_sha256: project.generation_manifest?.sha256 })

  if (state === 'queued') return
  step()
  if (state === 'intake') return

  stepUntilIdle()
  // Answers until as many rounds were asked as the seed lists, which leaves the last one open:
  // with two entries, one round is answered.
  while (record.intake.questionRounds < questions.length) {
    answerQuestions(context, record, { answer: '这组图主要用在哪里？：线上商品主图' })
    stepUntilIdle()
  }
  if (state === 'designer_choice' || state === 'questions') return

  // Converted before a direction is selected, so that selection and generation already work on the
  // legacy plans.
  if (seed.contract === 'legacy') toLegacyContract(record)
  if (state === 'directions') return

  selectDirection(context, record, project.directions[0]!.id)
  if (state === 'ready') return
  if (state === 'delivered_locally') {
    const count = project.resolved_target_image_count
    reportLocalImages(context, record, { local_image_count: count })
    return
  }

  generateImages(context, record, manifest())
  if (state === 'generating') {
    // Runs one step more than the images wanted: with 2, three steps leave two images done and the
    // third in progress.
    for (let count = 0; count <= finishedImages; count += 1) step()
    return
  }
  stepUntilIdle()
  if (state === 'delivered') return

  const variant = project.variants[0]!
  if (state === 'revising') {
    reviseImage(context, record, variant.id, { feedback: '标题改成“柿子熟了”，背景再亮一点。' })
  } else {
    // Just "regenerating" is left here. Plan indexes count from 1, so index 1 goes with
    // `image_plans[0]`.
    const target = { directionId: project.directions[0]!.id, planIndex: 1 }
    const prompt = project.directions[0]!.image_plans[0]!.image_prompt
    regenerateImage(context, record, target, {
      ...manifest(),
      image_prompt: `${prompt}\n背景再亮一些。`,
    })
  }
  // One step sets the new job running, while the project still has just its earlier images.
  step()
}

/** A context whose clock ticks on every read, so that messages get increasing timestamps. */
function seedContext(service: ServiceContext, seed: ProjectSeed): ServiceContext {
  const seconds = 60 + (seed.messages ?? 0)
  // Starts early enough to leave room for the ticks: with `hoursAgo` 2 and 10 messages, the clock
  // begins 70 seconds before that point and reaches it after 70 reads.
  let time = service.now().getTime() - (seed.hoursAgo ?? 0) * 60 * 60_000 - seconds * 1000
  return {
    ...service,
    settings: {
      ...service.settings,
      routing: seed.state === 'designer_choice' ? (seed.routing ?? 'recommend') : null,
      questions: seed.state === 'questions' ? (seed.questions ?? ['numbered']) : [],
    },
    now() {
      time += 1000
      return new Date(time)
    },
  }
}

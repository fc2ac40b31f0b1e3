/*
 * Builds the single creative direction that ends an intake and leaves the project waiting for the
 * user's confirmation. Depending on the intake, the direction is either a set of poster plans
 * written around the brief's headline or one plan that passes the brief on unchanged as the
 * prompt. Both kinds number their plans from 1, and later generation and regeneration look plans
 * up by that number.
 */
import { freezeManifest } from '../projects/freeze-manifest'
import { formatSize, plannedSize } from '../projects/image-spec'
import { newMessage } from '../projects/message'
import type { Direction, ImagePlan } from '../projects/project'
import type { ProjectRecord } from '../projects/project-record'
import { newId } from '../records/new-id'
import type { ServiceContext } from '../records/service-context'
import { serviceTime } from '../records/service-time'
import { headlineOfBrief } from './headline'
import { posterPlan } from './poster-plans'

const DEFAULT_IMAGE_COUNT = 4

/** Ends the intake with a direction whose prompts the user can edit and generate. */
export function proposeDirections(context: ServiceContext, record: ProjectRecord): void {
  const { project, intake } = record
  const count =
    project.target_image_count === 'auto' ? DEFAULT_IMAGE_COUNT : project.target_image_count
  // Replaces earlier directions. In direct mode, building the direction also adds a message, which
  // therefore comes before the proposal message below.
  project.directions = [
    intake.direct ? directDirection(context, record, count) : proposal(context, record, count),
  ]
  project.status = 'waiting_direction'
  // Fixes "auto" to a number, which generation and regeneration read as the count of images.
  project.resolved_target_image_count = count
  project.messages.push(
    newMessage(context.now(), 'designer', 'direction_proposal', '创意方案已整理好，请确认。'),
  )
  // Comes after the directions, the status and the count are set, so that it is given the finished
  // proposal.
  freezeManifest(context.records, record)
}

function proposal(context: ServiceContext, record: ProjectRecord, count: number): Direction {
  const { brief, project } = record
  const headline = headlineOfBrief(brief)
  const size = formatSize(plannedSize(project))
  // With 柿 in the brief, image 1 carries the headline and later images their plan's slogan;
  // otherwise all images share the headline.
  const aboutPersimmons = brief.includes('柿')
  return {
    id: newId('direction'),
    name: `${headline}：一组安静的秋日画面`,
    description: `以“${headline}”为主线，每张图只讲一件事，颜色和字体前后一致。`,
    scene: '商品主图、社交平台封面与节日海报',
    reason: '文字收到最少，让主体自己说话，换成别的尺寸也不会散。',
    keywords: ['秋日', '留白', '暖色插画'],
    image_plans: planIndexesUpTo(count).map((index): ImagePlan => {
      const plan = posterPlan(index)
      return {
        index,
        title: plan.title,
        purpose: plan.purpose,
        contract_version: 'unified_proposal_v3',
        image_prompt: plan.imagePrompt(aboutPersimmons && index > 1 ? plan.slogan : headline),
        generation_mode: 'single',
        size,
      }
    }),
    created_at: serviceTime(context.now()),
  }
}

/** Uses the brief as the prompt: one plan for any number of images. */
function directDirection(context: ServiceContext, record: ProjectRecord, count: number): Direction {
  const { brief, project, intake } = record
  const isAuto = project.target_image_count === 'auto'
  project.target_image_count_limit = context.settings.capabilities.max_image_count
  project.messages.push(
    newMessage(context.now(), 'designer', 'assistant_text', '会直接使用你提交的需求。', {
      payload: {
        prompt_readiness: {
          direct_generation: true,
          manual_direct_generation: intake.direct === 'manual',
        },
      },
    }),
  )
  // The generation mode records how the count was chosen: auto gives direct_auto_batch, 3 gives
  // direct_batch and 1 gives direct_single. Regeneration remakes all images for the first two and
  // one image for the last.
  return {
    id: newId('direction'),
    name: headlineOfBrief(brief),
    description: brief,
    scene: '',
    reason: '',
    keywords: ['直达生成'],
    image_plans: [
      {
        index: 1,
        title: headlineOfBrief(brief),
        image_prompt: brief,
        generation_mode: isAuto
          ? 'direct_auto_batch'
          : count > 1
            ? 'direct_batch'
            : 'direct_single',
        size: formatSize(plannedSize(project)),
      },
    ],
    created_at: serviceTime(context.now()),
  }
}

/**
 * Matches the numbering of the plans: a count of 4 gives [1, 2, 3, 4], and 0 gives an empty list.
 */
export function planIndexesUpTo(count: number): number[] {
  return Array.from({ length: count }, (_, index) => index + 1)
}

/**
 * Holds the progress text for each workflow node, in one table per kind of workflow. Each specific
 * table spreads the common entries first, so its own entry would win for a repeated key. Looking
 * up an unlisted node gives undefined, which workflowJobProgress replaces with a general text.
 */
type NodeLabels = Readonly<Record<string, string>>

/**
 * Also serves alone as the table for unrecognized workflow names and for sessions outside their
 * final phase.
 */
const COMMON: NodeLabels = {
  resume_from_checkpoint: '正在恢复任务进度',
  reserve: '正在确认积分额度',
}

const INTAKE: NodeLabels = {
  ...COMMON,
  persist_project: '正在创建项目',
  designer_routing: '正在匹配合适的设计师',
  designer_selection: '正在等待你选择设计师',
  load_designer_skill: '正在准备设计师能力',
  parse_brief: '正在读取你的需求',
  collect_image_inputs: '正在读取参考图片',
  collect_attachment_inputs: '正在读取附件内容',
  brief_parse_llm: '正在理解你的设计需求',
  ask_clarification: '正在整理需要确认的信息',
  reserve_prompt_credits: '正在预冻结创意积分',
  direction_generate_llm: '正在构思创意方案',
  propose_directions: '正在整理创意方案',
  settle_prompt_billing: '正在结算创意积分',
}

/**
 * `generate_images` is left out because occurrenceLabel words it, with the image number if there
 * is one.
 */
const GENERATION: NodeLabels = {
  ...COMMON,
  reserve_credits: '正在确认积分额度',
  collect_image_inputs: '正在准备参考素材',
  generate_prompt: '正在准备图片生成方案',
  generate_images_batch: '正在生成整组图片',
  self_review: '正在检查生成结果',
  settle_billing: '正在结算本次积分',
  deliver: '正在整理交付结果',
}

/**
 * `revise` is likewise worded by occurrenceLabel.
 */
const REVISION: NodeLabels = {
  ...COMMON,
  reserve_credits: '正在确认积分额度',
  load_designer_skill: '正在准备设计师能力',
  parse_revision_feedback: '正在理解你的修改意见',
  self_review: '正在检查生成结果',
  settle_billing: '正在结算本次积分',
  deliver_revision: '正在交付修改后的图片',
}

const PROMPT_REGENERATION: NodeLabels = {
  ...COMMON,
  reserve_credits: '正在确认积分额度',
  load_image_plan: '正在读取图片方案',
  persist_prompt: '正在保存新的生成要求',
  generate_images_batch: '正在生成整组图片',
  settle_billing: '正在结算本次积分',
  deliver_prompt_regeneration: '正在交付重新生成的图片',
}

/** The progress label of each workflow node, by kind of workflow. */
export const WORKFLOW_NODE_LABELS = {
  common: COMMON,
  intake: INTAKE,
  generation: GENERATION,
  revision: REVISION,
  promptRegeneration: PROMPT_REGENERATION,
} as const

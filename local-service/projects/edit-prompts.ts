/*
 * Replaces the prompts of chosen plans in one direction and then refreshes the manifest. The order
 * matters: the client's manifest hash is checked first, then each entry is matched to a plan, and
 * only then is a prompt written.
 */
import { HttpError, notFound } from '../http/http-error'
import type { Records } from '../records/records'
import { checkManifest, freezeManifest } from './freeze-manifest'
import type { ProjectRecord } from './project-record'

/** Saves the prompts of a direction's plans; all of them or none. */
export function editPrompts(
  records: Records,
  record: ProjectRecord,
  directionId: string,
  body: Record<string, unknown>,
): void {
  const direction = record.project.directions.find(({ id }) => id === directionId)
  if (!direction) throw notFound('这个创意方向')
  checkManifest(record, body.expected_manifest_sha256)

  // Finds the plans before the loop below writes, so an unknown index throws with no prompt
  // changed. If an index comes twice, the later entry wins.
  const changes = readPrompts(body.image_prompts).map(({ index, prompt }) => {
    const plan = direction.image_plans.find((one) => one.index === index)
    if (!plan) throw notFound(`图 ${index} 的方案`)
    return { plan, prompt }
  })
  for (const { plan, prompt } of changes) plan.image_prompt = prompt
  freezeManifest(records, record)
}

/**
 * A value that isn't an array counts as empty and is rejected.
 */
function readPrompts(value: unknown): { index: number; prompt: string }[] {
  const entries = Array.isArray(value) ? (value as Record<string, unknown>[]) : []
  const prompts = entries.map((entry) => ({
    index: Number(entry?.index),
    prompt: String(entry?.image_prompt ?? '').trim(),
  }))
  if (prompts.length === 0 || prompts.some(({ prompt }) => !prompt)) {
    throw new HttpError(400, 'PROMPT_MISSING', '图生图提示词不能为空。')
  }
  return prompts
}

/*
 * Ends a project's wait for clarification, either with the user's answer or by skipping the
 * questions. Both paths go through one shared step that checks the status, applies the image spec
 * from the request and resumes intake. Each then adds a user message to the project.
 */
import { HttpError } from '../http/http-error'
import { textField, textListField } from '../http/read-fields'
import { applyImageSpec } from '../projects/freeze-manifest'
import { readImageSpec } from '../projects/image-spec'
import { newMessage } from '../projects/message'
import type { ProjectRecord } from '../projects/project-record'
import type { ServiceContext } from '../records/service-context'
import { resumeIntake } from './queue-job'

export function answerQuestions(
  context: ServiceContext,
  record: ProjectRecord,
  body: Record<string, unknown>,
): void {
  const text = textField(body, 'answer')
  if (!text) throw new HttpError(400, 'ANSWER_MISSING', '请先填写补充信息。')
  const assetIds = textListField(body, 'asset_ids')
  record.briefAssetIds = [...record.briefAssetIds, ...assetIds]
  // Throws when the project is not waiting, so the message below is added only for an accepted
  // answer.
  closeQuestions(context, record, body)
  record.project.messages.push(
    newMessage(context.now(), 'user', 'user_clarification', text, { assetIds }),
  )
}

export function skipQuestions(
  context: ServiceContext,
  record: ProjectRecord,
  body: Record<string, unknown>,
): void {
  closeQuestions(context, record, body)
  record.intake.questionsSkipped = true
  record.project.messages.push(
    newMessage(context.now(), 'user', 'clarification_skipped', '跳过追问，直接出方案。'),
  )
}

function closeQuestions(
  { records }: ServiceContext,
  record: ProjectRecord,
  body: Record<string, unknown>,
): void {
  // Guards both paths: in any other status the request gets a 409 before the spec is applied or
  // intake resumes.
  if (record.project.status !== 'waiting_clarification') {
    throw new HttpError(409, 'NOT_WAITING', '这些问题已经处理过了。')
  }
  applyImageSpec(records, record, readImageSpec(body))
  resumeIntake(record)
}

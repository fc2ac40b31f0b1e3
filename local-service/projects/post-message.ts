/*
 * Appends a user message and a fixed reply to the project's conversation, in that order. The reply
 * depends on whether the project is delivered, not on what the user wrote, and no job is started.
 */
import { HttpError } from '../http/http-error'
import { textField, textListField } from '../http/read-fields'
import type { ServiceContext } from '../records/service-context'
import { newMessage } from './message'
import type { ProjectRecord } from './project-record'

/** Adds a user message and the designer's immediate reply. */
export function postMessage(
  { now }: ServiceContext,
  { project }: ProjectRecord,
  body: Record<string, unknown>,
): void {
  const text = textField(body, 'content_text')
  // Rejects empty text before either message is added.
  if (!text) throw new HttpError(400, 'MESSAGE_MISSING', '请先填写内容。')
  const reply =
    project.status === 'delivered'
      ? '收到。想改某一张图，请在作品区选中它再点“修改图片”。'
      : '记下了。你也可以直接编辑每张图的提示词，保存后再生成。'
  const assetIds = textListField(body, 'asset_ids')
  project.messages.push(
    newMessage(now(), 'user', 'user_message', text, { assetIds }),
    newMessage(now(), 'designer', 'assistant_text', reply),
  )
}

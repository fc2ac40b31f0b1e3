import { hasNote, type ImageAnnotation } from '../annotations/image-annotation'
import { clampToRange } from '../annotations/spaces'

/** Used in place of an empty remark. */
export const DEFAULT_REMARK = '按图中批注修改。'

export function hasNotedArrows(annotations: readonly ImageAnnotation[]): boolean {
  return annotations.some(hasNote)
}

/** The text of the user's message bubble. */
export function annotationDisplayText(
  text: string,
  annotations: readonly ImageAnnotation[],
): string {
  const remark = text.trim()
  if (!hasNotedArrows(annotations)) return remark
  return remark ? `${DEFAULT_REMARK}${remark}` : '按图中批注修改'
}

/** The remark followed by the notes, each numbered by its position in the list. */
export function annotationFeedbackText(
  text: string,
  annotations: readonly ImageAnnotation[],
): string {
  const remark = text.trim()
  const notes = annotations.flatMap((annotation, index) =>
    hasNote(annotation)
      ? [`批注 ${index + 1}（${arrowPositionText(annotation)}）：${annotation.text.trim()}`]
      : [],
  )
  if (notes.length === 0) return remark
  return [...(remark ? [remark] : []), '图片批注：', ...notes].join('\n')
}

export function arrowPositionText({ x, y, endX = x, endY = y }: ImageAnnotation): string {
  const percent = (value: number) => `${Math.round(clampUnit(value) * 100)}%`
  return `箭头 ${percent(x)},${percent(y)} 指向 ${percent(endX)},${percent(endY)}`
}

/** One instruction per arrow with a note; the coordinates are relative to the snapshot. */
export function annotationInstructionLines(annotations: readonly ImageAnnotation[]): string {
  const percent = (value: number) => `${(clampUnit(value) * 100).toFixed(1)}%`
  return annotations
    .filter(hasNote)
    .map(({ x, y, endX = x, endY = y, text }, index) =>
      [
        `指令 ${index + 1}：reference image[1] 中红色箭头`,
        `从 x:${percent(x)}，y:${percent(y)} 指向 x:${percent(endX)}，y:${percent(endY)}；`,
        `箭头尖端所在局部区域执行「${text.trim()}」。`,
      ].join(''),
    )
    .join('\n')
}

/**
 * The prompt for a local image model, which gets the clean image as reference image 0 and the
 * annotation snapshot, if any, as reference image 1.
 */
export function localRevisionPrompt(
  feedback: string,
  annotations: readonly ImageAnnotation[],
  hasSnapshot: boolean,
): string {
  const remark = feedback.trim() || DEFAULT_REMARK
  const instructions = annotationInstructionLines(annotations)
  return [
    '图片修改任务：以 reference image[0] 作为干净原图，保持原图主体身份、构图比例、材质细节和商业摄影风格。',
    '以下规则必须遵守：',
    '1) 保留原图可识别主体与主要姿态；2) 尽量保持构图边界与画幅比例；3) 输出只包含修改后的干净图片。',
    `用户修改意见：${annotationFeedbackText(remark, annotations)}`,
    ...(hasSnapshot ? [SNAPSHOT_RULES] : []),
    ...(instructions
      ? ['按批注截图中的箭头语义执行（严格按指令顺序逐条执行）：', instructions]
      : []),
    '输出要求：保持主体、姿态、构图比例与风格一致，仅按指令在局部执行视觉修改。',
  ].join('\n')
}

const SNAPSHOT_RULES =
  'reference image[1] 是用户在原图上绘制的 Quillmark 批注截图，是局部修改位置的权威参考。只读取红色箭头、箭头尖端和旁边文字标签来理解每条修改意见；忽略工具栏、蓝色选中框、缩放手柄、鼠标光标和邻近无关内容。最终输出必须移除所有批注痕迹，不要生成红色箭头、编号圆点、标签文字、选中框、工具 UI 或截图边框。'

function clampUnit(value: number): number {
  return clampToRange(value)
}

interface ClassifiedModelError {
  readonly summary: string
  /** The original text, if the summary replaces it. */
  readonly detail?: string
}

const PREFIX = /^(?:图片重新生成失败|图片生成失败|图片修改失败)/
const TECHNICAL_WORDS =
  /psycopg|sqlalchemy|traceback|deadlock|exception|\[SQL:|\[parameters:|https?:\/\/|\b(?:error|failed|timeout)\b/i

const IMAGE_ERRORS: readonly (readonly [cause: RegExp, advice: string])[] = [
  [
    /sensitivecontentdetected|safety policy|image_safety/i,
    '内容或生成结果未通过安全审核，请调整描述或素材后重试',
  ],
  [
    /sequential_image_generation.*not supported|not supported.*sequential_image_generation/is,
    '当前图片模型不支持该生成方式，请切换图片模型后重试',
  ],
  [
    /image area|aspect ratio|longest edge|invalid size|'size'|"size"|`size`/i,
    '图片尺寸或比例不受当前模型支持，请调整图片规格后重试',
  ],
  [/request timed out|connection error|quota/i, '图片服务暂时不可用，请稍后重试'],
  [/没有按照预期生成图片/, '模型未能生成有效图片，请调整描述后重试'],
]

/** Turns a model provider's error into a message that the user can act on. */
export function classifyModelError(text: string): ClassifiedModelError {
  if (/proposal model (?:api error|request failed)/i.test(text)) {
    return { summary: '设计方案暂时未能完成，设计服务返回异常，请稍后重试。', detail: text }
  }
  if (!/image model (?:api error|request failed)/i.test(text)) {
    if (!looksTechnical(text)) return { summary: text }
    return { summary: '任务暂时未能完成，请稍后重试。', detail: text }
  }
  if (/copyright/i.test(text)) {
    return { summary: '图片生成失败：涉及版权 IP 或者数字资产，无法生成', detail: text }
  }
  const prefix = PREFIX.exec(text)?.[0] ?? '图片生成失败'
  const advice =
    IMAGE_ERRORS.find(([cause]) => cause.test(text))?.[1] ?? '图片服务暂时无法完成请求，请稍后重试'
  return { summary: `${prefix}：${advice}`, detail: text }
}

function looksTechnical(text: string): boolean {
  return (
    TECHNICAL_WORDS.test(text) ||
    text.length > 160 ||
    /[\r\n]/.test(text) ||
    !/[\u3400-\u9fff]/.test(text)
  )
}

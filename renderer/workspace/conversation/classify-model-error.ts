/**
 * Maps a raw error text to a short Chinese summary and keeps the original as detail whenever the
 * summary replaces it. Proposal errors are handled first, then texts that don't name an image
 * model request, and last the image model errors. Advice comes from ordered lists of patterns in
 * which the first match wins. The own-model flag only matters for the middle group, where a text
 * that matches no advice is shown as it is unless it looks technical.
 */
interface ClassifiedModelError {
  readonly summary: string
  /** The original text, if the summary replaces it. */
  readonly detail?: string
}

/**
 * An image model error keeps the action it failed in, so a failed edit is not reported as a failed
 * generation.
 */
const PREFIX = /^(?:图片重新生成失败|图片生成失败|图片修改失败)/
const TECHNICAL_WORDS =
  /psycopg|sqlalchemy|traceback|deadlock|exception|\[SQL:|\[parameters:|https?:\/\/|\b(?:error|failed|timeout)\b/i

const COPYRIGHT_ADVICE = '涉及版权 IP 或者数字资产，无法生成'
const SAFETY_ADVICE = '内容或生成结果未通过安全审核，请调整描述或素材后重试'
const METHOD_ADVICE = '当前图片模型不支持该生成方式，请切换图片模型后重试'
const SIZE_ADVICE = '图片尺寸或比例不受当前模型支持，请调整图片规格后重试'

/**
 * Entries are tried in order, so a specific cause must come before a broader one. The patterns
 * have no global flag, which keeps repeated tests free of state.
 */
type ErrorAdvice = readonly (readonly [cause: RegExp, advice: string])[]

const IMAGE_ERRORS: ErrorAdvice = [
  [/sensitivecontentdetected|safety policy|image_safety/i, SAFETY_ADVICE],
  [
    /sequential_image_generation.*not supported|not supported.*sequential_image_generation/is,
    METHOD_ADVICE,
  ],
  [/image area|aspect ratio|longest edge|invalid size|'size'|"size"|`size`/i, SIZE_ADVICE],
  [/request timed out|connection error|quota/i, '图片服务暂时不可用，请稍后重试'],
  [/没有按照预期生成图片/, '模型未能生成有效图片，请调整描述后重试'],
]

/** Model services that users configure word their errors differently and share no error codes. */
const REJECTED_CONTENT =
  /copyright|safety|content[ _](?:policy|management|filter)|moderation|sensitive ?(?:content|information|words)|inappropriate content|prohibited_content|敏感内容/i
const REJECTED_API_KEY =
  /本地模型请求失败（401）|unauthori[sz]ed|authentication|(?:incorrect|invalid|provide an) (?:api[ -]?key|subscription key|token)|api[ -]?key (?:is|not|format|doesn't)\b|无效的令牌|身份验证/i
/**
 * The gap of up to 120 characters leaves room for a model name, as in "The model `flux-pro` does
 * not exist".
 */
const UNKNOWN_MODEL = /\bmodel\b.{0,120}(?:does not exist|not found)|(?:invalid|unknown) model\b/i
/** A bare 404 can also be an unknown model. */
const UNKNOWN_ENDPOINT =
  /本地模型请求失败（40[45]）|^(?:404 )?(?:page )?not found\.?$|invalid url \(|unexpected endpoint|cannot post \//i
const UNKNOWN_PARAMETER =
  /(?:unknown|unrecognized|unsupported|unexpected) (?:request |keyword )?(?:parameter|argument|field)|\bparameter\b[^:]{0,60}not supported|additional properties|extra inputs/i
/**
 * Also recognizes a rejected size by its digits: "Invalid value: '1440x2560'" matches through
 * "invalid" followed within 40 characters by the dimensions.
 */
const REJECTED_SIZE =
  /(?:invalid|unsupported) (?:image )?(?:size|resolution)|\b(?:invalid|unsupported|one of)\b.{0,40}\d{3,4}x\d{3,4}|(?:resolution|\d{3,4}x\d{3,4})\b.{0,30}not supported|\b(?:divisible by|multiples? of) \d/i
const NO_CREDIT = /quota|billing|insufficient (?:balance|credit|funds)/i

const OWN_MODEL_ERRORS: ErrorAdvice = [
  [REJECTED_API_KEY, 'API Key 无效，请在模型配置中检查后重试'],
  [UNKNOWN_MODEL, '模型服务中没有这个模型，请在模型配置中检查图片模型 ID 后重试'],
  [NO_CREDIT, '模型服务的额度不足，请检查账户余额，或稍后重试'],
  [/copyright/i, COPYRIGHT_ADVICE],
  [REJECTED_CONTENT, SAFETY_ADVICE],
  [
    UNKNOWN_ENDPOINT,
    '模型服务中没有这个接口或模型，请检查 API 地址和图片模型 ID，或切换图片模型后重试',
  ],
  [UNKNOWN_PARAMETER, METHOD_ADVICE],
  [REJECTED_SIZE, SIZE_ADVICE],
  ...IMAGE_ERRORS,
]

/** Whether the user's own model rejected the description, which it would do again. */
export function isContentRejection(text: string): boolean {
  return REJECTED_CONTENT.test(text)
}

/** Turns a model provider's error into a message that the user can act on. */
export function classifyModelError(text: string, isOwnModel = false): ClassifiedModelError {
  if (/proposal model (?:api error|request failed)/i.test(text)) {
    return { summary: '设计方案暂时未能完成，设计服务返回异常，请稍后重试。', detail: text }
  }
  if (!/image model (?:api error|request failed)/i.test(text)) {
    // This is false for other models and undefined when nothing matches; both fall through to the
    // technical check.
    const advice = isOwnModel && findAdvice(OWN_MODEL_ERRORS, text)
    if (advice) return { summary: `图片生成失败：${advice}`, detail: text }
    if (!looksTechnical(text)) return { summary: text }
    return { summary: '任务暂时未能完成，请稍后重试。', detail: text }
  }
  if (/copyright/i.test(text)) {
    return { summary: `图片生成失败：${COPYRIGHT_ADVICE}`, detail: text }
  }
  const prefix = PREFIX.exec(text)?.[0] ?? '图片生成失败'
  const advice = findAdvice(IMAGE_ERRORS, text) ?? '图片服务暂时无法完成请求，请稍后重试'
  return { summary: `${prefix}：${advice}`, detail: text }
}

function findAdvice(errors: ErrorAdvice, text: string): string | undefined {
  return errors.find(([cause]) => cause.test(text))?.[1]
}

function looksTechnical(text: string): boolean {
  // One sign is enough: a technical word, more than 160 characters, a line break, or no Chinese
  // character at all. A plain English sentence therefore counts as technical.
  return (
    TECHNICAL_WORDS.test(text) ||
    text.length > 160 ||
    /[\r\n]/.test(text) ||
    !/[\u3400-\u9fff]/.test(text)
  )
}

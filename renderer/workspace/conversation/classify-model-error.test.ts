/*
 * Pins how raw error texts map to user-facing summaries, with and without the flag for a model
 * that the user configured. The tables check the exact result object, so they also fix when the
 * original text is kept as detail. Rows that could match several patterns guard the order of the
 * advice lists.
 */
import { expect, test } from 'vitest'
import { classifyModelError } from './classify-model-error'

test.each([
  ['项目名称不能为空。', '项目名称不能为空。'],
  ['Something went wrong', '任务暂时未能完成，请稍后重试。'],
  ['连接 https://api.example.com 失败', '任务暂时未能完成，请稍后重试。'],
  ['Proposal Model Request Failed: 502', '设计方案暂时未能完成，设计服务返回异常，请稍后重试。'],
  [
    '图片修改失败：Image model request failed: Request timed out',
    '图片修改失败：图片服务暂时不可用，请稍后重试',
  ],
  [
    '图片修改失败：image model api error: copyright',
    '图片生成失败：涉及版权 IP 或者数字资产，无法生成',
  ],
  [
    "image model api error: invalid value for 'size'",
    '图片生成失败：图片尺寸或比例不受当前模型支持，请调整图片规格后重试',
  ],
  ['image model api error: 500', '图片生成失败：图片服务暂时无法完成请求，请稍后重试'],
])('summarizes the model error "%s"', (text, summary) => {
  // A row whose two columns are equal expects the message unchanged and no detail.
  expect(classifyModelError(text)).toEqual(
    text === summary ? { summary } : { summary, detail: text },
  )
})

const REJECTED_CONTENT = '图片生成失败：内容或生成结果未通过安全审核，请调整描述或素材后重试'
const NO_CREDIT = '图片生成失败：模型服务的额度不足，请检查账户余额，或稍后重试'
const REJECTED_KEY = '图片生成失败：API Key 无效，请在模型配置中检查后重试'
const REJECTED_SIZE = '图片生成失败：图片尺寸或比例不受当前模型支持，请调整图片规格后重试'
const UNKNOWN_ENDPOINT =
  '图片生成失败：模型服务中没有这个接口或模型，请检查 API 地址和图片模型 ID，或切换图片模型后重试'

// None of these texts names an image model request, so the advice for own models applies. The last
// row matches no advice and has no Chinese characters, so it ends in the general summary.
test.each([
  ['Your request was rejected as a result of our safety system.', REJECTED_CONTENT],
  [
    'The request failed because the input text may contain sensitive information.',
    REJECTED_CONTENT,
  ],
  ['Input data may contain inappropriate content.', REJECTED_CONTENT],
  ['Incorrect API key provided: sk-a****. You can find it at https://a.example', REJECTED_KEY],
  ["The API key doesn't exist. Request id: 0217", REJECTED_KEY],
  ['无效的令牌 (request id: 2026)', REJECTED_KEY],
  ['本地模型请求失败（401）。', REJECTED_KEY],
  [
    'The model `flux-pro` does not exist or you do not have access to it.',
    '图片生成失败：模型服务中没有这个模型，请在模型配置中检查图片模型 ID 后重试',
  ],
  ['Billing hard limit has been reached', NO_CREDIT],
  ['You exceeded your current quota, please check your plan.', NO_CREDIT],
  ["Invalid value for 'size'", REJECTED_SIZE],
  ["Invalid value: '1440x2560'. Supported values are: '1024x1024' and 'auto'.", REJECTED_SIZE],
  [
    "Unknown parameter: 'watermark'.",
    '图片生成失败：当前图片模型不支持该生成方式，请切换图片模型后重试',
  ],
  ['Invalid URL (POST /v1/images/generations)', UNKNOWN_ENDPOINT],
  ['本地模型请求失败（404）。', UNKNOWN_ENDPOINT],
  ['The server had an error', '任务暂时未能完成，请稍后重试。'],
])('summarizes the error "%s" of a model of the user', (text, summary) => {
  expect(classifyModelError(text, true)).toEqual({ summary, detail: text })
})

// These messages are already readable Chinese, so they must pass through even with the own-model
// flag. A 401 or 502 alone must not trigger advice.
test.each([
  '本地模型请求失败（502）。',
  // The service rejected the session, not the model the key.
  '无法读取批注原图（401）。',
  'API Key 含有无法发送的字符，请重新填写。',
  '远程图片模型需要先在模型配置页保存 API Key。',
])('keeps the message "%s"', (text) => {
  expect(classifyModelError(text, true)).toEqual({ summary: text })
})

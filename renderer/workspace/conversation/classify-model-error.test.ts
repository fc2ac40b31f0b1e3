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
  expect(classifyModelError(text)).toEqual(
    text === summary ? { summary } : { summary, detail: text },
  )
})

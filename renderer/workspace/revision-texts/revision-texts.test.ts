/*
 * Checks the texts built from a user's remark and the arrows drawn on an image. Three shared
 * arrows cover a full note, a blank note and a missing tip, and the expected texts pin down
 * numbering, rounding and the order of sections.
 */
import { expect, test } from 'vitest'
import type { ImageAnnotation } from '../annotations/image-annotation'
import {
  annotationDisplayText,
  annotationFeedbackText,
  annotationInstructionLines,
  localRevisionPrompt,
} from './revision-texts'

/**
 * Two coordinates lie outside 0 to 1, so they must come out as 0% and 100%.
 */
const sky: ImageAnnotation = {
  id: 'a',
  tool: 'arrow',
  x: 0.1234,
  y: -0.2,
  endX: 0.375,
  endY: 1.3,
  text: ' 天空更蓝 ',
}
const withoutNote: ImageAnnotation = { ...sky, id: 'b', text: ' ' }
/**
 * Without a tip, the arrow's start serves as its end.
 */
const withoutTip: ImageAnnotation = { id: 'c', tool: 'arrow', x: 0.5, y: 0.125, text: '去掉' }
const all = [sky, withoutNote, withoutTip]

// The fixed sentence ends with a full stop only when a remark follows it.
test.each([
  ['notes and a remark', ' 调亮 ', all, '按图中批注修改。调亮'],
  ['notes alone', ' ', all, '按图中批注修改'],
  ['a remark alone', ' 调亮 ', [withoutNote], '调亮'],
])('the display text for %s', (_, text, annotations, expected) => {
  expect(annotationDisplayText(text, annotations)).toBe(expected)
})

// The blank second note is skipped: the third arrow stays 批注 3 but becomes 指令 2. Feedback rounds
// 37.5% to 38%, while instructions keep one decimal.
test('feedback numbers the notes by arrow, and instructions number them consecutively', () => {
  const notes = [
    '图片批注：',
    '批注 1（箭头 12%,0% 指向 38%,100%）：天空更蓝',
    '批注 3（箭头 50%,13% 指向 50%,13%）：去掉',
  ]
  expect(annotationFeedbackText(' 调亮 ', all).split('\n')).toEqual(['调亮', ...notes])
  expect(annotationFeedbackText('', all).split('\n')).toEqual(notes)
  expect(annotationFeedbackText(' 调亮 ', [withoutNote])).toBe('调亮')
  expect(annotationInstructionLines(all).split('\n')).toEqual([
    '指令 1：reference image[1] 中红色箭头从 x:12.3%，y:0.0% 指向 x:37.5%，y:100.0%；箭头尖端所在局部区域执行「天空更蓝」。',
    '指令 2：reference image[1] 中红色箭头从 x:50.0%，y:12.5% 指向 x:50.0%，y:12.5%；箭头尖端所在局部区域执行「去掉」。',
  ])
})

test('the local revision prompt puts each section on its own lines', () => {
  // Six characters identify a section without repeating its wording.
  const lineStarts = (prompt: string) => prompt.split('\n').map((line) => line.slice(0, 6))
  const rules = ['图片修改任务', '以下规则必须', '1) 保留原']
  const instructions = ['按批注截图中', '指令 1：r', '输出要求：保']
  const remark = ['用户修改意见', '图片批注：', '批注 1（箭']
  // The blank remark must be replaced by the default one.
  const annotatedPrompt = localRevisionPrompt(' ', [sky], true)
  expect(lineStarts(annotatedPrompt)).toEqual([...rules, ...remark, 'refere', ...instructions])
  expect(annotatedPrompt).toContain('\n用户修改意见：按图中批注修改。\n')
  expect(lineStarts(localRevisionPrompt('调亮', [sky], false))).toEqual([
    ...rules,
    ...remark,
    ...instructions,
  ])
})

/*
 * Checks four cases: a quoted title beats other quotes, request words are stripped, a bare subject
 * stays, and an empty subject falls back to the phrase.
 */
import { expect, it } from 'vitest'
import { headlineOfBrief } from './headline'

it.each([
  ['给柿饼礼盒做主图，不要“促销”，标题用“柿柿如意”。', '柿柿如意'],
  ['帮我做一张社区跑步活动的海报，下周六早上', '社区跑步活动'],
  ['手作陶杯', '手作陶杯'],
  ['做一张海报', '做一张海报'],
])('the brief %s has the headline %s', (brief, headline) => {
  expect(headlineOfBrief(brief)).toBe(headline)
})

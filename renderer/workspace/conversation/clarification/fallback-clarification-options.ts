/*
 * Supplies ready-made answers for a question that has none of its own. The question text is tested
 * against topic patterns from top to bottom, and the first hit yields three options, to which a
 * free-text choice is added.
 */
import type { ClarificationOption } from './clarification-question'

const FREE_TEXT_OPTION = '其他，补充回答'

/** The first pattern that matches the question wins, so the order matters. */
const OPTIONS_BY_TOPIC: readonly (readonly [pattern: RegExp, options: readonly string[]])[] = [
  [/平台|投放|用于|场景|用途/, ['淘宝/天猫商品主图', '小红书种草封面', '抖音/视频号封面']],
  [
    /禁用|避免|不要|禁止|规避/,
    ['避免侵权 logo 和官方角色细节', '不要文字和复杂背景', '不要人物身体或多主体'],
  ],
  [
    /风格|画风|视觉|质感|调性/,
    ['写实 3D / 商业摄影感', '卡通 Q 版 / 可爱插画', '赛博科技 / 发光机甲感'],
  ],
  [
    /装饰|元素|特效|背景|标识|logo/i,
    ['加发光特效和科技背景', '只保留干净头像主体', '加入专属文字/标识元素'],
  ],
  [
    /价格|规格|文案|文字/,
    ['展示真实信息，请继续补充', '不展示这类信息', '使用占位信息，后续再替换'],
  ],
  [/参考图|素材|保留|主体/, ['严格保留参考图主体', '只参考风格和色调', '允许重新设计构图']],
  [/用户|人群|受众|目标/, ['年轻潮流用户', '通勤/日常使用人群', '礼品/收藏用户']],
  [/ip|授权|版权|角色/i, ['确认已有授权并继续', '改成原创机甲风格', '只保留红金科技感']],
  [/(?:)/, ['按平台常见高转化方案', '更简洁高级、主体突出', '更有创意表现、氛围更强']],
]

/** Default options for a question that comes without any. */
export function fallbackClarificationOptions(question: string): ClarificationOption[] {
  // The non-null assertion rests on the last entry, whose empty pattern matches any string, so it
  // must stay last.
  const [, options] = OPTIONS_BY_TOPIC.find(([pattern]) => pattern.test(question))!
  // Three topic options plus the free-text one use up the letters A to D; a longer list would
  // leave a key undefined.
  return [...options, FREE_TEXT_OPTION].map((text, position) => ({ key: 'ABCD'[position]!, text }))
}

const QUOTED = /[“"「『]([^”"」』]{1,16})[”"」』]/
const QUOTED_HEADLINE = /标题[^“"「『。\n]{0,8}[“"「『]([^”"」』]{1,16})[”"」』]/
const REQUEST = /^(?:请|帮|给|替|为|想要?|需要|我们?|你|的|做|设计|画|来|一下|一?[张组个套份幅])+/
const PRODUCT = /的?(?:海报|主图|封面|插画|宣传页|图片|图|设计)$/

/** The words that a prompt or a remark puts on the picture; empty when it names none. */
export function quotedHeadline(text: string): string {
  return (QUOTED_HEADLINE.exec(text) ?? QUOTED.exec(text))?.[1] ?? ''
}

/** What a poster for this brief says: the words in quotation marks, else what the brief is about. */
export function headlineOfBrief(brief: string): string {
  const beginning = brief.trim().split(/[，。！？、；：,.!?;:\s]/)[0]!
  const subject = beginning.replace(REQUEST, '').replace(PRODUCT, '')
  return quotedHeadline(brief) || (subject || beginning).slice(0, 8)
}

const QUOTED = /[“"「『]([^”"」』]{1,16})[”"」』]/
const QUOTED_HEADLINE = /标题[^“"「『。\n]{0,8}[“"「『]([^”"」』]{1,16})[”"」』]/
const REQUEST = /^(?:请|帮|给|替|为|想要?|需要|我们?|你|的|做|设计|画|来|一下|一?[张组个套份幅])+/
const PRODUCT = /的?(?:海报|主图|封面|插画|宣传页|图片|图|设计)$/

/** The quoted headline in a prompt or feedback, or "" if there is none. */
export function quotedHeadline(text: string): string {
  return (QUOTED_HEADLINE.exec(text) ?? QUOTED.exec(text))?.[1] ?? ''
}

/** A poster headline for the brief: its quoted words, or else its subject. */
export function headlineOfBrief(brief: string): string {
  const beginning = brief.trim().split(/[，。！？、；：,.!?;:\s]/)[0]!
  const subject = beginning.replace(REQUEST, '').replace(PRODUCT, '')
  return quotedHeadline(brief) || (subject || beginning).slice(0, 8)
}

const QUOTED = /[“"「『]([^”"」』]{1,16})[”"」』]/
const QUOTED_HEADLINE = /标题[^“"「『。\n]{0,8}[“"「『]([^”"」』]{1,16})[”"」』]/
const OPENING = /^(?:请|帮|给|替|为|想要?|需要|我们?|你|的|做|设计|画|来|一下|一?[张组个套份幅])+/

/** The words that a prompt or a remark puts on the picture; empty when it names none. */
export function quotedHeadline(text: string): string {
  return (QUOTED_HEADLINE.exec(text) ?? QUOTED.exec(text))?.[1] ?? ''
}

/** What a poster for this brief says: the words in quotation marks, else how the brief begins. */
export function headlineOfBrief(brief: string): string {
  const subject = brief.trim().split(/[，。！？、；：,.!?;:\s]/)[0]!
  return quotedHeadline(brief) || (subject.replace(OPENING, '') || subject).slice(0, 8)
}

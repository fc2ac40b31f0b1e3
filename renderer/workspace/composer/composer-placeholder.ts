/** The workspace states that select the composer's placeholder. */
export interface ComposerPlaceholderFlags {
  retired: boolean
  clarification: boolean
  generating: boolean
  intake: boolean
  brief: boolean
  failed: boolean
  creative: boolean
  delivered: boolean
  revision: boolean
  annotated: boolean
}

/**
 * The order is the priority, as several flags may be set: `generating` together with `delivered`
 * gives the generating text.
 */
export function composerPlaceholder(flags: ComposerPlaceholderFlags): string {
  if (flags.retired) return '此项目使用的旧设计流程已停用，请新建项目继续。'
  if (flags.clarification) return '补充回答上方问题，也可以添加其他要求'
  if (flags.generating) return '图片正在生成，请稍候…'
  if (flags.intake) return '设计师正在理解需求，请稍候…'
  if (flags.brief) {
    // `failed` matters only during the brief.
    return flags.failed
      ? '调整或补充需求后重新发送'
      : '描述设计需求，例如：用途、主体、视觉风格和需要突出的信息'
  }
  if (flags.creative) return '描述需要调整的创意方向，例如：突出卖点、简化画面或更换配色'
  if (flags.delivered) {
    // Without a chosen image, `annotated` has no effect.
    if (!flags.revision) return '请先选择一张图片，再填写修改要求'
    return flags.annotated
      ? '可补充整体修改要求，图中批注会一并提交'
      : '描述这张图片需要修改的内容，也可以直接在图上标注'
  }
  return '补充设计需求或修改要求'
}

/*
 * Introduces direct generation with a heading and a note on what happens next, worded by whether
 * the user or the service chose it.
 */
import { ReasonDisclosure } from './reason-disclosure'

interface DirectGenerationSummaryProps {
  /** The user chose direct generation; otherwise the service found the brief complete. */
  manual: boolean
  /**
   * Shown as the reason only if it isn't empty and the choice wasn't manual.
   */
  content: string
}

export function DirectGenerationSummary({ manual, content }: DirectGenerationSummaryProps) {
  return (
    <>
      <div className="agent-card-header">
        <h3>{manual ? '按你的原始需求，直接设计' : '需求已经很完整，可以直接设计'}</h3>
      </div>
      {!manual && content && (
        <ReasonDisclosure key={content} text={content} lines={1} label="推荐理由" />
      )}
      <p>
        {manual
          ? '使用你提交的原始需求与素材，不自动补全缺失信息。'
          : '完整提示词会在方案中展示，仍可核对和编辑。'}
        方案就绪后需点击生成，届时按现有流程校验积分。
      </p>
    </>
  )
}

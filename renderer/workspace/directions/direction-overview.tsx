/*
 * Shows a proposal's summary in a collapsible block, with a second one nested inside for the plan
 * currently selected. The outer block's open state is mirrored in React so that its content is
 * rendered only while open. The nested text is built from the plan by `describePlan`, and the
 * nested block disappears when that yields no lines.
 */
import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import type { DesignDirection } from '../../api/records/design-direction'
import type { ImagePlan } from '../../api/records/image-plan'
import { isUnifiedPlan } from '../../api/records/read-image-plan'
import { BreakableText } from '../../ui/breakable-text'
import { Icon } from '../../ui/icon'
import { isDirectGenerationPlan, planFieldText } from './plan-text'
import { planNumber } from './prompt-key'

/**
 * The order here is the order of the lines in a plan's description.
 */
const IMAGE_PLAN_FIELD_LABELS: readonly (readonly [key: keyof ImagePlan, label: string])[] = [
  ['angle', '角度'],
  ['subject', '主体'],
  ['scene', '场景'],
  ['lighting', '光线'],
  ['tone', '色调'],
  ['composition', '构图'],
  ['selling_point', '卖点'],
  ['background', '背景'],
  ['requirements', '要求'],
  ['avoid', '禁止项'],
]

interface DirectionOverviewProps {
  direction: DesignDirection
  /** The plan whose prompt is shown below. */
  plan: ImagePlan | undefined
  /**
   * 1-based, and used as the displayed number only if the plan has none of its own.
   */
  position: number
}

/** The proposal's summary, collapsed by default. */
export function DirectionOverview({ direction, plan, position }: DirectionOverviewProps) {
  // Closing the outer block unmounts its content, so the nested block is collapsed again on
  // reopening.
  const [open, setOpen] = useState(false)
  const { name, description, reason, scene, keywords } = direction
  return (
    <details
      className="direction-overview"
      // React bubbles `toggle` from the nested <details> too.
      onToggle={(event) =>
        event.target === event.currentTarget && setOpen(event.currentTarget.open)
      }
    >
      <summary>
        <Icon of={ChevronRight} size="chevron" />
        查看方案摘要与图片说明
        <span>{direction.image_plans?.length ?? 0} 张</span>
      </summary>
      {open && (
        <div>
          <h4>{name}</h4>
          <p>
            <BreakableText text={description || reason || ''} />
          </p>
          {scene && <p>适用场景：{scene}</p>}
          {reason && <p>方案理由：{reason}</p>}
          {keywords && keywords.length > 0 && (
            <ul className="direction-keywords">
              {[...new Set(keywords)].map((keyword) => (
                <li key={keyword}>{keyword}</li>
              ))}
            </ul>
          )}
          {plan && <PlanDescription plan={plan} position={position} />}
        </div>
      )}
    </details>
  )
}

function PlanDescription({ plan, position }: { plan: ImagePlan; position: number }) {
  // Each line doubles as its React key. Lines from different fields stay distinct because each
  // starts with its own label.
  const lines = describePlan(plan)
  if (lines.length === 0) return null
  return (
    <details>
      <summary>
        <Icon of={ChevronRight} size="chevron" />图 {planNumber(plan, position)} · 图片说明
      </summary>
      {lines.map((line) => (
        <p key={line}>{line}</p>
      ))}
    </details>
  )
}

/**
 * There are three cases, and their order matters because the direct-generation check comes before
 * the unified one. Direct plans have no description, unified plans give at most their purpose, and
 * the rest give one labelled line per filled field.
 */
function describePlan(plan: ImagePlan): string[] {
  if (isDirectGenerationPlan(plan)) return []
  if (isUnifiedPlan(plan)) return plan.purpose ? [plan.purpose] : []
  return IMAGE_PLAN_FIELD_LABELS.flatMap(([key, label]) => {
    // Fields that are missing, empty or neither string nor number come back as an empty string and
    // are skipped. A plan with only `angle` set to "俯拍" yields the single line "角度：俯拍".
    const text = planFieldText(plan, key)
    return text ? [`${label}：${text}`] : []
  })
}

/*
 * Renders one design proposal, letting the user step through its image plans and start generation.
 * The selected tab picks a single plan, which feeds both the overview and the prompt editor, so
 * the two describe the same image. The stage decides the status label and whether the footer with
 * the generate button appears. Edits and saving go through the `prompts` object passed on to the
 * editor, and unsaved edits block generation.
 */
import { Check, Sparkles } from 'lucide-react'
import { useId, useState } from 'react'
import { Button } from '../../ui/button'
import { WaitingDot } from '../../ui/feedback/waiting-dot'
import { Icon } from '../../ui/icon'
import { Tabs } from '../../ui/tabs'
import './direction-card.css'
import { DirectionOverview } from './direction-overview'
import type { DirectionStage } from './direction-stage'
import type { DirectionView } from './direction-view'
import { PlanPrompt } from './plan-prompt'
import { planNumber } from './prompt-key'

interface DirectionCardProps extends DirectionView {
  /** The last generation ended with an unknown outcome. */
  unconfirmed: boolean
  /** Generating would make finished images again. */
  remakesImages: boolean
  /** Whether the generate button is primary; false while a retry or recharge is offered. */
  isNextStep: boolean
  onGenerate: (directionId: string) => void
}

/**
 * Also shown while generating, when the warnings from `generationNote` no longer apply.
 */
const DEFAULT_NOTE = '系统自动估价并校验积分'
const REMAKE_NOTE = '再次生成会重新制作全部图片。'

/** One proposal: its overview, each image's prompt and the generate button. */
export function DirectionCard(props: DirectionCardProps) {
  const { direction, stage, dirty } = props
  // A direction without plans is treated as an empty list, so the card still renders, without tabs
  // or prompt.
  const plans = direction.image_plans ?? []
  const [selectedTab, setSelectedTab] = useState(0)
  // The prompt section refers to its tab as `tabsId-active`, so the ids given to the tabs by
  // `Tabs` have to follow that pattern.
  const tabsId = useId()
  // Keeps the selection valid if the list shrinks: with tab 3 selected and two plans left,
  // `active` becomes 1. With no plans it is -1 and `plan` is undefined, which is why the uses
  // below check `plan` first. Tabs are tracked by array index, while their labels show the plan's
  // own number, which may differ.
  const active = Math.min(selectedTab, plans.length - 1)
  const plan = plans[active]
  const hasMultiplePlans = plans.length > 1
  return (
    <article className="direction-card">
      <div className="agent-card-header">
        <h3>设计方案</h3>
        <Status stage={stage} selected={props.selected} />
      </div>
      <DirectionOverview direction={direction} plan={plan} position={active + 1} />
      {hasMultiplePlans && (
        <div className="direction-images">
          <p>
            共 {plans.length} 张图片 · 按图查看提示词
            <SavedState dirty={dirty} />
          </p>
          <Tabs
            id={tabsId}
            label="图片提示词"
            tabs={plans.map((tabPlan, index) => ({
              value: index,
              label: `图 ${planNumber(tabPlan, index + 1)}`,
            }))}
            value={active}
            onChange={setSelectedTab}
          />
        </div>
      )}
      {plan && (
        <section
          className="direction-prompt"
          {...(hasMultiplePlans && { role: 'tabpanel', 'aria-labelledby': `${tabsId}-${active}` })}
        >
          <PlanPrompt
            {...props}
            plan={plan}
            position={active + 1}
            hasMultiplePlans={hasMultiplePlans}
          />
        </section>
      )}
      {(stage === 'open' || stage === 'generating') && (
        <footer className="agent-card-actions">
          <span className="agent-card-note">
            {stage === 'open' ? generationNote(props) : DEFAULT_NOTE}
          </span>
          <Button
            variant={props.isNextStep ? 'primary' : 'outlined'}
            size="main"
            icon={Sparkles}
            busy={stage === 'generating'}
            disabled={props.readOnly || props.disabled || dirty}
            onClick={() => props.onGenerate(direction.id)}
          >
            {stage === 'generating' ? '生成中...' : '生成图片'}
          </Button>
        </footer>
      )}
    </article>
  )
}

/**
 * An unconfirmed outcome takes precedence and already includes the remake warning, so
 * `remakesImages` matters only without one.
 */
function generationNote({ unconfirmed, remakesImages }: DirectionCardProps): string {
  if (unconfirmed) return `上次有图片结果待确认，请先确认模型服务端的结果；${REMAKE_NOTE}`
  return remakesImages ? REMAKE_NOTE : DEFAULT_NOTE
}

/**
 * The first three returns cover open, generating and retired. What remains is completed or
 * delivered, where only the selected direction counts as generated.
 */
function Status({ stage, selected }: { stage: DirectionStage; selected: boolean }) {
  if (stage === 'open') {
    return (
      <span className="agent-card-note">
        <WaitingDot />
        方案就绪 · 待生成
      </span>
    )
  }
  if (stage === 'generating') return <span className="agent-card-note">生成中</span>
  if (stage === 'retired') return <span className="agent-card-note">已停用</span>
  if (selected) return <span className="agent-card-note">已生成</span>
  // A direction that was not the source of the images shows a permanently disabled button as its
  // label.
  return (
    <Button size="compact" disabled>
      确认创意
    </Button>
  )
}

/**
 * `dirty` covers the direction's prompts as a whole, so this doesn't change with the selected tab.
 */
function SavedState({ dirty }: { dirty: boolean }) {
  return (
    <span className="agent-card-note">
      {dirty ? <WaitingDot /> : <Icon of={Check} size="chevron" />}
      {dirty ? '有未保存修改' : '全部已保存'}
    </span>
  )
}

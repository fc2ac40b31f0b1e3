/*
 * Shows the result of a designer evaluation and passes the user's choice to callbacks. A brief
 * that is ready and comes with a token gets only a summary and a generate button. Otherwise the
 * panel lists the recommended designers, if there are any, above a field for preferences that can
 * start another evaluation. It holds no state of its own: the parent owns the preference text and
 * the pending flag.
 */
import { ArrowRight, RefreshCw, Sparkles } from 'lucide-react'
import { useId } from 'react'
import type { DesignerRecommendation, RoutingEvaluation } from '../../api/records/designer-routing'
import { DesignerAvatar } from '../../images/designer-avatar'
import { Button } from '../../ui/button'
import { TextArea } from '../../ui/fields/text-field'
import { Icon } from '../../ui/icon'
import './designer-routing-panel.css'
import { DirectGenerationSummary } from './direct-generation-summary'
import { ReasonDisclosure } from './reason-disclosure'

interface DesignerRoutingPanelProps {
  evaluation: RoutingEvaluation
  apiBaseUrl: string
  /** Extra preferences for another evaluation. */
  extra: string
  /**
   * While set, the buttons for choosing, rerunning and continuing, and the generate link below the
   * preferences, are disabled, but the preference field stays editable.
   */
  pending: boolean
  onExtraChange: (text: string) => void
  onChoose: (recommendation: DesignerRecommendation) => void
  onContinue: () => void
  onDirectGenerate: () => void
  onRerun: () => void
}

/** Recommends other designers, or offers to generate directly when the brief is complete. */
export function DesignerRoutingPanel(props: DesignerRoutingPanelProps) {
  const { evaluation, pending } = props
  const readiness = evaluation.prompt_readiness
  // Both conditions are needed: an eligible brief without a token falls through to the
  // recommendations.
  if (readiness?.eligible && evaluation.direct_generation_token) {
    // A missing score shows as 0 and a missing threshold as 85, while a real 0 is kept. These
    // values are only displayed; eligibility is read from the evaluation.
    const { score, threshold } = readiness
    return (
      <>
        <DirectGenerationSummary
          manual={false}
          content={`您的需求描述已非常完整，完整度 ${score ?? 0}% / 阈值 ${threshold ?? 85}%，直接进入设计。`}
        />
        <div className="agent-card-actions">
          <Button
            variant="primary"
            size="main"
            icon={Sparkles}
            busy={pending}
            onClick={props.onDirectGenerate}
          >
            {pending ? '处理中...' : '直接生成图片'}
          </Button>
        </div>
      </>
    )
  }

  const recommendations = evaluation.recommendations ?? []
  // An empty list counts as unavailable whatever the action says, so the panel never shows an
  // empty list of offers.
  const unavailable = evaluation.action === 'routing_unavailable' || recommendations.length === 0
  // Only the action "recommend" withholds the button for staying with the current designer; when
  // routing is unavailable, the user can still continue.
  const canContinue = evaluation.action !== 'recommend'
  // An empty assistant text is replaced too, not just a missing one. The text is also the
  // disclosure's key, so a new text mounts a new disclosure.
  const text = evaluation.assistant_text || emptyText(unavailable)
  return (
    <>
      <div className="agent-card-header">
        <h3>{title(unavailable, canContinue)}</h3>
      </div>
      <ReasonDisclosure key={text} text={text} lines={1} label="推荐理由" />
      {!unavailable && (
        <ul className="routing-offers">
          {recommendations.map((recommendation) => (
            <Recommendation
              key={recommendation.designer_id}
              recommendation={recommendation}
              apiBaseUrl={props.apiBaseUrl}
              pending={pending}
              onChoose={() => props.onChoose(recommendation)}
            />
          ))}
        </ul>
      )}
      <Preferences {...props} unavailable={unavailable} canContinue={canContinue} />
    </>
  )
}

function title(unavailable: boolean, canContinue: boolean): string {
  // Checked first, because a "recommend" action with no recommendations would otherwise announce
  // other designers that aren't listed.
  if (unavailable) return '暂时没有合适的匹配结果'
  return canContinue ? '为这次想法，找到更合适的设计师' : '这次需求更适合其他设计师'
}

function emptyText(unavailable: boolean): string {
  return unavailable
    ? '这次未能获得可用的设计师推荐。可以补充偏好重试。'
    : '请选择适合这次需求的设计师。'
}

function Recommendation(props: {
  recommendation: DesignerRecommendation
  apiBaseUrl: string
  pending: boolean
  onChoose: () => void
}) {
  const { designer, reason, risk, suggested_questions: questions } = props.recommendation
  // Each item needs its own id, since all the choose buttons share one label and are told apart by
  // the designer's name that describes them.
  const nameId = useId()
  // At most three lines: the risk, if there is one, and the first two questions. The filter
  // removes an empty or missing risk, so with no risk and three questions, two lines remain.
  const cautions = [risk && `需核对：${risk}`, ...(questions ?? []).slice(0, 2)].filter(Boolean)
  return (
    <li>
      {/* The button overlays the item: wrapping it would nest the toggle, another button. */}
      <button
        type="button"
        aria-label="使用这位设计师"
        aria-describedby={nameId}
        disabled={props.pending}
        onClick={props.onChoose}
      />
      <p className="routing-designer">
        <DesignerAvatar designer={designer} apiBaseUrl={props.apiBaseUrl} size={24} />
        <strong id={nameId}>{designer?.name}</strong>
        <span>{designer?.direction_label}</span>
      </p>
      <p>{reason}</p>
      {cautions.length > 0 && (
        <ReasonDisclosure
          key={cautions.join('\n')}
          text={cautions.join('\n')}
          lines={1}
          label="注意事项"
          className="routing-cautions"
        />
      )}
      <p className="routing-choose">
        {props.pending ? (
          '处理中...'
        ) : (
          <>
            使用这位设计师
            <Icon of={ArrowRight} size="chevron" />
          </>
        )}
      </p>
    </li>
  )
}

function Preferences(
  props: DesignerRoutingPanelProps & { unavailable: boolean; canContinue: boolean },
) {
  // The text is trimmed only to decide whether a rerun is possible: blanks alone keep the button
  // disabled, but the parent receives the text as typed.
  const { extra, pending } = props
  // The field's id is fixed, so its label is unambiguous only while a single panel is on the page.
  return (
    <div className="routing-preferences">
      <label htmlFor="agent-routing-extra">还想补充什么偏好？</label>
      <TextArea
        id="agent-routing-extra"
        aria-label="补充其他设计师匹配要求"
        rows={2}
        placeholder="补充设计师偏好，例如：擅长包装设计、不使用人物、适配小红书"
        value={extra}
        onChange={(event) => props.onExtraChange(event.target.value)}
      />
      <div>
        <Button icon={RefreshCw} disabled={pending || !extra.trim()} onClick={props.onRerun}>
          {props.unavailable ? '补充后重试' : '重新匹配'}
        </Button>
        {props.canContinue && (
          <Button variant="plain" disabled={pending} onClick={props.onContinue}>
            {pending ? '处理中...' : '继续当前设计师'}
          </Button>
        )}
      </div>
      <p>
        已有明确的完整需求？
        <button type="button" disabled={pending} onClick={props.onDirectGenerate}>
          {pending ? '处理中...' : '直接生成图片'} →
        </button>
      </p>
    </div>
  )
}

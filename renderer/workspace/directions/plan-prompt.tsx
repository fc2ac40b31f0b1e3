/*
 * Edits the final prompt of one image and, once the project is delivered, regenerates that image
 * from it. The text comes from the shared drafts, looked up by prompt key, and falls back to the
 * stored prompt; changes go back through `prompts.change`. In the open stage the prompt is
 * directly editable and only saving is offered here. In the delivered stage it starts locked: a
 * first click unlocks it and a second sends the regeneration request.
 */
import { useRef } from 'react'
import type { ImagePlan } from '../../api/records/image-plan'
import { directionText, planPrompt } from '../../api/records/read-image-plan'
import { Button } from '../../ui/button'
import { WaitingDot } from '../../ui/feedback/waiting-dot'
import { TextArea } from '../../ui/fields/text-field'
import { onSingleClick } from '../../ui/on-single-click'
import type { DirectionView } from './direction-view'
import { isDirectGenerationPlan, storedPlanPrompt } from './plan-text'
import { planNumber, promptKey } from './prompt-key'

interface PlanPromptProps extends DirectionView {
  plan: ImagePlan
  /** The plan's 1-based position. */
  position: number
  hasMultiplePlans: boolean
}

/** The final prompt of one image. */
export function PlanPrompt(props: PlanPromptProps) {
  const { direction, plan, position, stage, prompts, dirty } = props
  const key = promptKey(direction.id, plan, position)
  // `??` rather than `||` keeps a draft the user has emptied; otherwise clearing the field would
  // bring the stored prompt back.
  const text = prompts.drafts[key] ?? storedPlanPrompt(plan)
  // Whitespace at either end doesn't count as an edit. This concerns one plan, whereas `dirty`
  // concerns the direction.
  const edited = text.trim() !== planPrompt(plan, directionText(direction)).trim()
  // After delivery each prompt is unlocked separately by the presence of its key. In stages other
  // than open and delivered the prompt stays locked.
  const open = stage === 'delivered' ? key in prompts.editableKeys : stage === 'open'
  const regenerating = prompts.regeneratingKey === key
  const readOnly = props.readOnly || !open
  const input = useRef<HTMLTextAreaElement>(null)
  return (
    <>
      <p className="direction-prompt-head">
        <strong>
          最终提示词
          {props.hasMultiplePlans && ` · 图 ${planNumber(plan, position)}`}
        </strong>
        <PromptStatus regenerating={regenerating} saving={prompts.saving} edited={edited} />
      </p>
      <TextArea
        ref={input}
        className="direction-prompt-text"
        data-prompt-key={key}
        aria-label={isDirectGenerationPlan(plan) ? '最终提示词' : `图 ${position} 图生图提示词`}
        readOnly={readOnly || prompts.saving || regenerating}
        value={text}
        onChange={(event) => prompts.change(direction.id, plan, position, event.target.value)}
      />
      {!props.readOnly && stage === 'open' && (
        <div className="agent-card-actions">
          <span className="agent-card-note">完整内容，可直接编辑。修改后先保存，再生成图片。</span>
          {dirty && <SaveButton {...props} />}
        </div>
      )}
      {!props.readOnly && stage === 'delivered' && props.selected && (
        <Regeneration
          {...props}
          promptKey={key}
          text={text.trim()}
          regenerating={regenerating}
          onBegin={() => {
            // Unlocking comes first, then focus, then the caret is put after the last character.
            // The length is that of the untrimmed text, which is what the field displays.
            prompts.beginRegeneration(key)
            input.current?.focus()
            input.current?.setSelectionRange(text.length, text.length)
          }}
        />
      )}
    </>
  )
}

interface RegenerationProps extends PlanPromptProps {
  promptKey: string
  text: string
  regenerating: boolean
  onBegin: () => void
}

function Regeneration(props: RegenerationProps) {
  const { direction, plan, position, prompts, dirty, text, regenerating } = props
  // Decides which of its two roles the button has: unlocking the prompt or sending it.
  const editable = props.promptKey in prompts.editableKeys
  const disabled = props.disabled || prompts.saving

  function handleClick() {
    // The first click only unlocks, so nothing is generated until the user has had the chance to
    // edit.
    if (!editable) return props.onBegin()
    // `text` arrives trimmed, and the button is disabled when it is empty, so a prompt of spaces
    // can't be sent. An empty or missing generation mode becomes `single`.
    prompts.regenerate({
      directionId: direction.id,
      planIndex: planNumber(plan, position),
      promptKey: props.promptKey,
      imagePrompt: text,
      generationMode: plan.generation_mode || 'single',
    })
  }
  return (
    <div className="agent-card-actions">
      <span className="agent-card-note">重新生成将保留当前作品</span>
      {editable && dirty && <SaveButton {...props} />}
      <Button
        variant={editable ? 'primary' : 'outlined'}
        busy={regenerating}
        disabled={disabled || (editable && !text)}
        onClick={onSingleClick(handleClick)}
      >
        {regenerating ? '重新生成中...' : editable ? '重新生成图片' : '调整提示词'}
      </Button>
    </div>
  )
}

/**
 * Saves the whole direction rather than only the prompt in view.
 */
function SaveButton({ direction, disabled, prompts }: PlanPromptProps) {
  return (
    <Button busy={prompts.saving} disabled={disabled} onClick={() => prompts.save(direction)}>
      {prompts.saving ? '保存中...' : '保存提示词'}
    </Button>
  )
}

function PromptStatus(props: { regenerating: boolean; saving: boolean; edited: boolean }) {
  const { regenerating, saving, edited } = props
  // Regenerating outranks saving, which outranks edited, so the waiting dot appears only for
  // unsaved changes with no request under way.
  const label = regenerating ? '重新生成中' : saving ? '保存中' : edited ? '未保存修改' : '已保存'
  return (
    <span className="agent-card-note">
      {label === '未保存修改' && <WaitingDot />}
      {label}
    </span>
  )
}

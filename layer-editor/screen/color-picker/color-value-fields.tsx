/*
 * Edits a color by its hex digits and its opacity by a percentage. Typed hex text stays in a local
 * draft, and the parent hears of it only when the field loses the focus. Valid text is then
 * reported and the draft dropped; invalid text stays in the field with a message below it.
 */
import { useState } from 'react'
import { InlineAlert } from '../../../renderer/ui/feedback/inline-alert'
import { InlineField } from '../../../renderer/ui/fields/inline-field'
import { NumberField } from '../../../renderer/ui/fields/number-field'
import { type PickerColor, parseHexInput } from '../../text-style/picker-color'

interface ColorValueFieldsProps {
  value: PickerColor
  onChange: (value: PickerColor) => void
}

interface HexDraft {
  text: string
  invalid: boolean
  /** The color when typing began; any other color discards the draft. */
  base: string
}

/** The color as hex digits and its opacity in percent. */
export function ColorValueFields({ value: { color, opacity }, onChange }: ColorValueFieldsProps) {
  const [draft, setDraft] = useState<HexDraft | null>(null)
  // Setting state while rendering makes React render again at once, so the outdated draft never
  // reaches the screen.
  if (draft && draft.base !== color) setDraft(null)

  function commitHex() {
    // There is no draft unless something was typed, so merely passing through the field reports no
    // change.
    if (!draft) return
    const typed = parseHexInput(draft.text)
    setDraft(typed ? null : { ...draft, invalid: true })
    if (typed) onChange({ color: typed, opacity })
  }

  return (
    <>
      <div className="color-value-fields">
        <InlineField
          prefix="#"
          aria-label="HEX 色值"
          aria-invalid={draft?.invalid}
          value={draft?.text ?? color.slice(1)}
          onFocus={({ target }) => target.select()}
          onChange={({ target }) => setDraft({ text: target.value, invalid: false, base: color })}
          onBlur={commitHex}
          onKeyDown={({ key, nativeEvent, currentTarget }) => {
            // Enter commits by way of the blur handler, so the value is reported once. An Enter
            // that confirms an input method's composition must not end the edit.
            if (key === 'Enter' && !nativeEvent.isComposing) currentTarget.blur()
          }}
        />
        <NumberField
          label="透明度百分比"
          suffix="%"
          min={0}
          max={100}
          required
          value={Math.round(opacity * 100)}
          onCommit={(percent) => onChange({ color, opacity: percent / 100 })}
        />
      </div>
      {draft?.invalid && (
        <InlineAlert tone="error" plain>
          请输入 3 位或 6 位 HEX 色值。
        </InlineAlert>
      )}
    </>
  )
}

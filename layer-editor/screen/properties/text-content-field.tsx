import { type KeyboardEvent, useId, useRef } from 'react'
import { flushSync } from 'react-dom'
import { TextArea } from '../../../renderer/ui/fields/text-field'
import { cancelComposition, setText } from '../../island/properties/set-text'
import { selectedNode } from '../../island/selection'
import { redoInIsland } from '../../island/tools/undo-redo'
import { changedRange } from '../../text-style/changed-range'
import type { TextRange } from '../../text-style/text-range'
import { useIsland, useIslandValue } from '../island-context'
import { historyStepFor } from '../keyboard/handle-editor-keydown'

export function TextContentField() {
  const island = useIsland()
  const id = useId()
  // All updates of one IME composition share a coalesce key, which makes them one undo step.
  const composition = useRef<{ key: string; textBefore: string }>(undefined)
  const text = useIslandValue(() => selectedNode(island)?.text ?? '')
  return (
    <>
      <label className="layer-editor-note" htmlFor={id}>
        文字
      </label>
      <TextArea
        id={id}
        rows={4}
        spellCheck={false}
        value={text}
        onCompositionStart={() => {
          composition.current = { key: crypto.randomUUID(), textBefore: text }
        }}
        onCompositionEnd={({ currentTarget }) => {
          const ended = composition.current
          composition.current = undefined
          if (ended?.textBefore === currentTarget.value) cancelComposition(island, ended.key)
        }}
        onKeyDown={(event) => {
          const step = event.nativeEvent.isComposing ? null : fieldHistoryStepFor(event)
          if (!step) return
          // The browser's own undo would take back other steps than the toolbar's.
          event.preventDefault()
          const { currentTarget } = event
          const before = currentTarget.value
          flushSync(() => step(island))
          const { value } = currentTarget
          // React has put the caret at the end.
          if (value !== before) currentTarget.selectionEnd = changedRange(before, value).endAfter
        }}
        onChange={({ target, nativeEvent }) =>
          setText(island, target.value, {
            coalesceKey: composition.current?.key,
            inserted: insertedRange(target, nativeEvent),
          })
        }
      />
    </>
  )
}

/** Browsers also redo on Ctrl+Y in their text fields. */
function fieldHistoryStepFor(event: KeyboardEvent) {
  const isCtrlY = event.ctrlKey && event.key.toUpperCase() === 'Y'
  return isCtrlY ? redoInIsland : historyStepFor(event)
}

/** Undefined for a deletion, and for input whose event doesn't tell its characters. */
function insertedRange({ selectionEnd }: HTMLTextAreaElement, event: Event): TextRange | undefined {
  const length = event instanceof InputEvent ? event.data?.length : undefined
  return length ? [selectionEnd - length, selectionEnd] : undefined
}

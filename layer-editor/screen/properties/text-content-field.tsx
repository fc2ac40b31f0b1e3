import { useId } from 'react'
import { TextArea } from '../../../renderer/ui/fields/text-field'
import { setText } from '../../island/properties/set-text'
import { selectedNode } from '../../island/selection'
import { useIsland, useIslandValue } from '../island-context'

export function TextContentField() {
  const island = useIsland()
  const id = useId()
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
        onChange={({ target }) => setText(island, target.value)}
      />
    </>
  )
}

/*
 * Renders the character style buttons, the line height field and the alignment buttons for text.
 * The line height is read from and written to the given nodeId, whereas the two button groups read
 * the island's current text selection or selected node and their actions receive only the island.
 * Each button goes through StyleButton, which adds the mouse-down handling that text editing on
 * the canvas relies on. Pressed states are derived on each render and are not stored here.
 */
import {
  AlignVerticalJustifyCenter,
  AlignVerticalJustifyEnd,
  AlignVerticalJustifyStart,
  Bold,
  Italic,
  Strikethrough,
  TextAlignCenter,
  TextAlignEnd,
  TextAlignJustify,
  TextAlignStart,
  Underline,
} from 'lucide-react'
import type { ComponentProps } from 'react'
import type { NodeId } from '../../../engine/document/records/node-id'
import { alignedSide } from '../../../engine/document/text/text-alignment'
import { NumberField } from '../../../renderer/ui/fields/number-field'
import { IconButton } from '../../../renderer/ui/icon-button'
import { lineHeightFactor } from '../../document/write-layer-node'
import { isBoldWeight } from '../../fonts/family-weights'
import {
  HORIZONTAL_ALIGN_LABELS,
  setHorizontalAlign,
  setLineHeight,
  setVerticalAlign,
  VERTICAL_ALIGN_LABELS,
} from '../../island/properties/paragraph-style'
import { selectedNode } from '../../island/selection'
import { toggleDecoration } from '../../island/text/apply-text-style'
import { canToggleItalic, toggleBold, toggleItalic } from '../../island/text/change-font'
import { fontState } from '../../island/text/font-lists'
import { textSelectionInfo } from '../../island/text/text-selection-info'
import type { MixedValue } from '../../text-style/text-style-summary'
import { keepCanvasTextFocus } from '../canvas/canvas-text-focus'
import { useIsland, useIslandValue, useNodeValue } from '../island-context'

/**
 * The array order is the button order. Each first entry is compared with the current alignment,
 * passed to setHorizontalAlign and used as a key of HORIZONTAL_ALIGN_LABELS, so a new entry needs
 * a label there too.
 */
const HORIZONTAL_BUTTONS = [
  ['LEFT', TextAlignStart],
  ['CENTER', TextAlignCenter],
  ['RIGHT', TextAlignEnd],
  ['JUSTIFIED', TextAlignJustify],
] as const

/**
 * Works like the horizontal list, but its keys are matched against the node's textAlignVertical as
 * it is stored.
 */
const VERTICAL_BUTTONS = [
  ['TOP', AlignVerticalJustifyStart],
  ['CENTER', AlignVerticalJustifyCenter],
  ['BOTTOM', AlignVerticalJustifyEnd],
] as const

/** Character styles, line height and alignment. */
export function TextStyleFields({ nodeId }: { nodeId: NodeId }) {
  const island = useIsland()
  // A missing factor becomes null, so the number field still gets an explicit value when there is
  // no line height to show.
  const lineHeight = useNodeValue(nodeId, lineHeightFactor) ?? null
  return (
    <>
      <div className="property-columns">
        <CharacterStyleButtons />
        <NumberField
          label="行高"
          prefix="行高"
          min={0.5}
          step={0.1}
          value={lineHeight}
          onCommit={(factor) => setLineHeight(island, factor, { nodeId })}
        />
      </div>
      <AlignmentButtons />
    </>
  )
}

/**
 * Shows nothing until both the selection summary and the font state exist. The line height field
 * beside it is rendered by the parent and stays in place.
 */
function CharacterStyleButtons() {
  const island = useIsland()
  // The optional chaining gives undefined when there is no text selection info, which hides the
  // whole group through the check below.
  const summary = useIslandValue(() => textSelectionInfo(island)?.summary)
  const font = useIslandValue(fontState)
  const isItalicEnabled = useIslandValue(canToggleItalic)
  if (!summary || !font) return null
  // The strict comparison turns missing weight options into false, so the bold button is then
  // disabled and its tooltip gives the reason.
  const canToggleBold = font.currentWeightOptions?.canToggleBold === true
  return (
    <fieldset className="property-buttons" aria-label="文字样式">
      <StyleButton
        icon={Bold}
        label="粗体"
        tooltip={canToggleBold ? undefined : '当前字体样式没有可切换的粗体字重'}
        pressed={pressedState(summary.fontWeight, isBoldWeight)}
        disabled={!canToggleBold}
        onClick={() => toggleBold(island)}
      />
      <StyleButton
        icon={Italic}
        label="斜体"
        tooltip={isItalicEnabled ? undefined : '当前字体没有斜体文件'}
        pressed={pressedState(summary.italic, Boolean)}
        disabled={!isItalicEnabled}
        onClick={() => toggleItalic(island)}
      />
      <StyleButton
        icon={Underline}
        label="下划线"
        pressed={pressedState(summary.textDecoration, (value) => value === 'UNDERLINE')}
        onClick={() => toggleDecoration(island, 'UNDERLINE')}
      />
      <StyleButton
        icon={Strikethrough}
        label="删除线"
        pressed={pressedState(summary.textDecoration, (value) => value === 'STRIKETHROUGH')}
        onClick={() => toggleDecoration(island, 'STRIKETHROUGH')}
      />
    </fieldset>
  )
}

/**
 * Mixed is tested first, so isOn never judges a value that stands for differing characters. With
 * the value 'UNDERLINE' and mixed false, the underline button gets true and the strikethrough
 * button false; with mixed true, both get 'mixed'.
 */
function pressedState<Value>({ value, mixed }: MixedValue<Value>, isOn: (value: Value) => boolean) {
  return mixed ? 'mixed' : isOn(value)
}

function AlignmentButtons() {
  const island = useIsland()
  // The side comes from alignedSide and not straight from a node field, unlike the vertical value
  // below. Without a selected node the result is empty, matches no entry, and leaves all four
  // buttons unpressed.
  const horizontal = useIslandValue(() => {
    const node = selectedNode(island)
    return node && alignedSide(node)
  })
  const vertical = useIslandValue(() => selectedNode(island)?.textAlignVertical)
  return (
    <fieldset className="property-line" aria-label="文字对齐">
      <fieldset className="property-buttons" aria-label="水平">
        {HORIZONTAL_BUTTONS.map(([align, icon]) => (
          <StyleButton
            key={align}
            icon={icon}
            label={HORIZONTAL_ALIGN_LABELS[align]}
            pressed={align === horizontal}
            onClick={() => setHorizontalAlign(island, align)}
          />
        ))}
      </fieldset>
      <fieldset className="property-buttons" aria-label="垂直">
        {VERTICAL_BUTTONS.map(([align, icon]) => (
          <StyleButton
            key={align}
            icon={icon}
            label={VERTICAL_ALIGN_LABELS[align]}
            pressed={align === vertical}
            onClick={() => setVerticalAlign(island, align)}
          />
        ))}
      </fieldset>
    </fieldset>
  )
}

/**
 * Browsers move focus on mouse down, before the click arrives, so the handler has to sit on that
 * event. It comes after the spread and therefore replaces an onMouseDown passed by a caller.
 */
function StyleButton(props: ComponentProps<typeof IconButton>) {
  return <IconButton {...props} iconSize="small" onMouseDown={keepCanvasTextFocus} />
}

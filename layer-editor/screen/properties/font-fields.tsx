/*
 * Shows the font controls for the selected text: the local font switch, the family picker, an
 * optional hint, the size and the weight. Values come from two selectors, `textSelectionInfo` for
 * the size and `fontState` for the rest, and edits go back through `setFontSize` and
 * `changeFontWeight`. Nothing is kept in component state, so the fields follow the store.
 */
import { ChevronDown } from 'lucide-react'
import type { NodeId } from '../../../engine/document/records/node-id'
import { NumberField } from '../../../renderer/ui/fields/number-field'
import { Icon } from '../../../renderer/ui/icon'
import { setFontSize } from '../../island/text/apply-text-style'
import { changeFontWeight } from '../../island/text/change-font'
import { fontState } from '../../island/text/font-lists'
import { textSelectionInfo } from '../../island/text/text-selection-info'
import { weightOptionLabel } from '../../text-style/font-state'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { LayerFontPicker } from './layer-font-picker'
import { LocalFontSwitch } from './local-font-switch'

/** Family, size and weight of the selected characters. */
export function FontFields({ nodeId }: { nodeId: NodeId }) {
  const island = useIsland()
  const size = useIslandValue(() => textSelectionInfo(island)?.summary.fontSize)
  const font = useIslandValue(fontState)
  // Both values must exist before anything is drawn; without a text selection summary the whole
  // group disappears.
  if (!size || !font) return null
  // The size is rounded for display only: 15.6 shows as 16, and the text keeps 15.6 until a value
  // is committed. A mixed size is passed as null instead of a number.
  return (
    <>
      <div className="property-line layer-editor-note">
        字体
        <LocalFontSwitch />
      </div>
      <LayerFontPicker />
      {font.fontHint && (
        <p className="layer-editor-note" role="status">
          {font.fontHint}
        </p>
      )}
      <div className="property-columns">
        <NumberField
          label="字号"
          prefix="字号"
          min={1}
          value={size.mixed ? null : Math.round(size.value)}
          onCommit={(typed) => setFontSize(island, typed, { nodeId })}
        />
        <WeightField weight={font.displayedWeight} choices={font.weightChoices} />
      </div>
    </>
  )
}

/** `weight` is null when it is mixed. */
function WeightField({ weight, choices }: { weight: number | null; choices: number[] }) {
  const island = useIsland()
  // An empty string means that no local family is being resolved. While one is, the weight can't
  // be changed.
  const isResolving = useIslandState((state) => state.resolvingLocalFamily !== '')
  // A select needs an option for its current value. With weight 350 and choices 400 and 700, a
  // disabled extra option shows 350, so the user sees the present weight but can't pick it again.
  // A mixed weight does the same with the value ''. Once the weight is among the choices, the
  // extra option goes away.
  return (
    <div className="weight-field">
      <select
        className="ov-inline-field"
        aria-label="字重"
        data-mixed={weight === null}
        value={weight ?? ''}
        disabled={choices.length === 0 || isResolving}
        onChange={({ target }) => changeFontWeight(island, Number(target.value))}
      >
        {(weight === null || !choices.includes(weight)) && (
          <option value={weight ?? ''} disabled>
            {weight === null ? '混合' : `原字重 ${weight}`}
          </option>
        )}
        {choices.map((choice) => (
          <option key={choice} value={choice}>
            {weightOptionLabel(choice)}
          </option>
        ))}
      </select>
      <Icon of={ChevronDown} size="chevron" />
    </div>
  )
}

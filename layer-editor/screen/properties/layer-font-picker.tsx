/*
 * Lets the user choose a font family from a searchable popover list. The trigger button shows the
 * current family, or a mixed label when there is no single one. `FontList` is mounted only while
 * the popover is open; it writes the search text to the store and draws whatever
 * `fontPickerOptions` returns. Choosing an option closes the popover and hands the family to
 * `selectFontFamily`.
 */
import { flip, size } from '@floating-ui/react'
import { Check, ChevronsUpDown, Search } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { moveListFocus } from '../../../renderer/ui/arrow-key-focus'
import { InlineField } from '../../../renderer/ui/fields/inline-field'
import { Icon } from '../../../renderer/ui/icon'
import { Popover } from '../../../renderer/ui/overlays/popover'
import type { FontPickerOption } from '../../fonts/font-picker-options'
import type { Island } from '../../island/island'
import { selectFontFamily } from '../../island/text/change-font'
import { fontPickerOption, fontPickerOptions } from '../../island/text/font-lists'
import { textSelectionInfo } from '../../island/text/text-selection-info'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import './layer-font-picker.css'
import { usePickerPopover } from './use-picker-popover'

/** The top padding keeps the popover below the top bar and the panel's heading. */
const PADDING = { top: 88, bottom: 8 }
/**
 * The order matters: `flip` settles the side first, then `size` measures the room left on that
 * side. With `crossAxis` off, only a lack of room along the main axis makes the popover flip, not
 * overflow along its alignment axis.
 */
const MIDDLEWARE = [
  flip({ padding: PADDING, crossAxis: false }),
  size({
    padding: PADDING,
    // The measurements are handed to the style sheet as custom properties, such as
    // `--trigger-width: 240px` for a trigger 240 pixels wide.
    apply({ elements, availableHeight, rects }) {
      elements.floating.style.setProperty('--available-height', `${availableHeight}px`)
      elements.floating.style.setProperty('--trigger-width', `${rects.reference.width}px`)
    },
  }),
]

export function LayerFontPicker() {
  const island = useIsland()
  const { isOpen, opener, close, triggerProps } = usePickerPopover()
  const current = useIslandValue(currentOption)

  // The popover closes at once and doesn't wait for the font change, whose promise is deliberately
  // not awaited.
  function choose(family: string) {
    close()
    void selectFontFamily(island, family)
  }

  return (
    <>
      <button
        {...triggerProps}
        type="button"
        role="combobox"
        aria-expanded={isOpen}
        aria-label="字体"
      >
        {current ? (
          <FontName option={current} />
        ) : (
          <span className="font-name-mixed">混合字体</span>
        )}
        <Icon of={ChevronsUpDown} size="chevron" className="font-picker-chevron" />
      </button>
      {isOpen && (
        <Popover opener={opener} label="选择字体" middleware={MIDDLEWARE} onClose={close}>
          <FontList currentFamily={current?.family} onChoose={choose} />
        </Popover>
      )}
    </>
  )
}

/** Null when the selected characters have several families. */
function currentOption(island: Island): FontPickerOption | null {
  // Without a text selection the summary is missing, and the result is null too.
  const family = textSelectionInfo(island)?.summary.fontFamily
  return family && !family.mixed ? fontPickerOption(island, family.value) : null
}

interface FontListProps {
  currentFamily: string | undefined
  onChoose: (family: string) => void
}

function FontList({ currentFamily, onChoose }: FontListProps) {
  const { store } = useIsland()
  const search = useIslandState((state) => state.fontSearchText)
  const options = useIslandValue(fontPickerOptions)
  const searchField = useRef<HTMLInputElement>(null)
  // Runs once per mount, which means at each opening of the popover. `preventScroll` keeps the
  // browser from scrolling the page or panel to bring the field into view.
  useEffect(() => searchField.current?.focus({ preventScroll: true }), [])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only moves the focus among its controls
    <div className="font-list" onKeyDown={moveOptionFocus}>
      <InlineField
        ref={searchField}
        prefix={<Icon of={Search} size="small" />}
        aria-label="搜索字体"
        placeholder="搜索字体"
        value={search}
        onChange={({ target }) => store.setState({ fontSearchText: target.value })}
      />
      <div role="listbox" aria-label="字体列表">
        {options.map((option) => (
          <button
            key={option.family}
            type="button"
            role="option"
            aria-selected={option.family === currentFamily}
            onClick={() => onChoose(option.family)}
          >
            <FontName option={option} />
            {option.family === currentFamily && <Icon of={Check} size="small" />}
          </button>
        ))}
      </div>
      {options.length === 0 && <p className="layer-editor-note">没有匹配的字体</p>}
    </div>
  )
}

function moveOptionFocus(event: KeyboardEvent<HTMLElement>): void {
  // During an IME composition the arrow keys belong to the candidate list; moving the focus then
  // would interrupt the typing.
  if (event.nativeEvent.isComposing) return
  // The search field is part of the list, so the arrow keys lead from it to the options and back.
  moveListFocus(event, [...event.currentTarget.querySelectorAll<HTMLElement>('input, button')])
}

/**
 * Shows the option's label, while the list compares and reports options by `family`.
 */
function FontName({ option }: { option: FontPickerOption }) {
  return (
    <>
      <span className="font-name layer-editor-ellipsis">{option.label}</span>
      {option.local && <small className="layer-editor-note">本地</small>}
    </>
  )
}

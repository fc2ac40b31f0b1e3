/*
 * Shows the chosen designer in a pill button and, while open, a popover with a search field and
 * the matching designers. The open state lives in `DesignerPicker`, the search text in
 * `DesignerSearch`, which is mounted only while the popover is open and so starts with an empty
 * search. A choice travels from a row through the wrapped `onSelect`, which closes the popover
 * before telling the parent. Floating UI middleware picks the popover's side and limits its
 * height.
 */
import { autoPlacement, size } from '@floating-ui/react'
import { Check, ChevronDown, Search } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import type { Designer } from '../../../api/records/designer'
import { moveListFocus } from '../../../ui/arrow-key-focus'
import { Avatar } from '../../../ui/avatar'
import { Button } from '../../../ui/button'
import { TextField } from '../../../ui/fields/text-field'
import { Icon } from '../../../ui/icon'
import { Popover } from '../../../ui/overlays/popover'
import './designer-picker.css'
import { useFocusOnOpen } from './use-focus-on-open'

interface DesignerPickerProps {
  designers: readonly Designer[]
  /**
   * While this is `undefined`, the pill has no avatar and its text depends on `loading`.
   */
  selected: Designer | undefined
  onSelect: (id: string) => void
  /**
   * Changes wording only: designers that are already present stay listed and selectable during a
   * load.
   */
  loading: boolean
  onRetry: () => void
  resolveAvatar: (url: string | null | undefined) => string
}

export function DesignerPicker(props: DesignerPickerProps) {
  const { selected, loading, resolveAvatar, onSelect } = props
  const [open, setOpen] = useState(false)
  // Serves both as the popover's opener and as the place focus returns to after a choice.
  const pill = useRef<HTMLButtonElement>(null)
  return (
    <>
      <button
        ref={pill}
        type="button"
        className="designer-pill"
        aria-label={`选择设计师，当前：${selected?.name ?? '未选择'}`}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {selected && (
          <Avatar src={resolveAvatar(selected.avatar_url)} name={selected.name} size={24} />
        )}
        <span className="designer-pill-name">
          {selected?.name ?? (loading ? '加载设计师…' : '选择设计师')}
        </span>
        <Icon of={ChevronDown} size="chevron" />
      </button>
      {open && (
        <Popover
          opener={pill}
          onClose={() => setOpen(false)}
          label="选择设计师"
          width={300}
          middleware={LIST_MIDDLEWARE}
        >
          <DesignerSearch
            {...props}
            onSelect={(id) => {
              // The focused row is removed with the popover, so focus is handed to the pill;
              // otherwise it would fall back to the page.
              setOpen(false)
              pill.current?.focus()
              onSelect(id)
            }}
          />
        </Popover>
      )}
    </>
  )
}
/**
 * The order matters: `autoPlacement` settles on above or below first, so that `size` measures the
 * height available on that side. Being a module constant, the array keeps its identity between
 * renders.
 */
const LIST_MIDDLEWARE = [
  autoPlacement({ allowedPlacements: ['bottom-start', 'top-start'] }),
  size({
    padding: 12,
    // Leaves 12 px to the viewport's edge through `padding`. With 300 px available the limit is
    // 300 px; with -5 it becomes 0, since CSS would ignore a negative value and keep the earlier
    // limit.
    apply({ availableHeight, elements }) {
      elements.floating.style.maxHeight = `${Math.max(0, availableHeight)}px`
    },
  }),
]

function DesignerSearch({
  designers,
  selected,
  onSelect,
  loading,
  onRetry,
  resolveAvatar,
}: DesignerPickerProps) {
  const [search, setSearch] = useState('')
  const content = useFocusOnOpen('input')
  // Trimming and lower-casing make " STU " find "Studio One". A blank search gives an empty
  // string, which matches every name.
  const query = search.trim().toLowerCase()
  const matches = designers.filter((designer) => designer.name.toLowerCase().includes(query))
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: handles arrow keys for the controls inside
    <div ref={content} onKeyDown={handleArrowKeys}>
      <div className="designer-search">
        <Icon of={Search} size="small" />
        <TextField
          type="search"
          aria-label="搜索设计师"
          placeholder="搜索设计师名字"
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
      </div>
      <ul aria-label="设计师列表">
        {matches.map((designer) => (
          <li key={designer.id}>
            <button
              type="button"
              className="ov-menu-item designer-choice"
              aria-pressed={designer.id === selected?.id}
              onClick={() => onSelect(designer.id)}
            >
              <Avatar src={resolveAvatar(designer.avatar_url)} name={designer.name} size={24} />
              <span>{designer.name}</span>
              {designer.id === selected?.id && <Icon of={Check} size="small" />}
            </button>
          </li>
        ))}
      </ul>
      {matches.length === 0 && (
        <div className="designer-empty">
          {loading && '正在加载设计师…'}
          {!loading && search !== '' && '未找到匹配的设计师'}
          {!loading && search === '' && <Button onClick={onRetry}>重新加载设计师</Button>}
        </div>
      )}
    </div>
  )
}

function handleArrowKeys(event: KeyboardEvent<HTMLElement>): void {
  // During input method composition the arrow keys choose among candidates; handling them here
  // would pull focus out of the search field.
  if (event.nativeEvent.isComposing) return
  // The rows are collected anew on each key press, in document order, so they always match the
  // filtered list. The retry button is outside the `li` elements and is not among them.
  moveListFocus(event, [...event.currentTarget.querySelectorAll<HTMLElement>('li > button')])
}

/*
 * Shows the chosen designer in a pill button that opens a searchable list of designers in a
 * popover. `DesignerPicker` owns the open state and passes its props on to `DesignerSearch`,
 * wrapping `onSelect` so that a choice also closes the list and returns focus to the pill. The
 * search text lives inside the popover's content, so each opening starts with an empty search.
 * `placeDesignerList` measures the pill and the panel to position the popover.
 */
import { Check, ChevronDown, Search } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { Button } from '../../ui/button'
import { TextField } from '../../ui/field'
import { Icon } from '../../ui/icon'
import { Avatar } from '../../ui/marks'
import { Popover } from '../../ui/popover'
import { walkRows } from '../../ui/walk-rows'
import type { Designer } from '../records/designer'
import './designer-picker.css'
import { useFocusOnOpen } from './use-focus-on-open'

interface DesignerPickerProps {
  designers: readonly Designer[]
  selected: Designer | undefined
  onSelect: (id: string) => void
  loading: boolean
  /**
   * Reachable only from an empty list, when nothing is loading and the search field is empty.
   */
  onRetry: () => void
  resolveAvatar: (url: string | null | undefined) => string
}

export function DesignerPicker(props: DesignerPickerProps) {
  const { selected, loading, resolveAvatar, onSelect } = props
  const [open, setOpen] = useState(false)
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
          place={placeDesignerList}
        >
          <DesignerSearch
            {...props}
            onSelect={(id) => {
              // The clicked row disappears with the popover, so focus moves to the pill; otherwise
              // keyboard users would lose their place.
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

const GAP = 8
/**
 * Counts from the pill, so it includes `GAP`: a panel at full height stops 20 - 8 = 12 px short of
 * the viewport's edge.
 */
const EDGE_ROOM = 20

/** On the side of the pill with more room, and never higher than that room. */
function placeDesignerList(panel: HTMLElement, pill: HTMLElement): void {
  const at = pill.getBoundingClientRect()
  // The visual viewport shrinks and shifts with pinch zoom; the window's height stands in where it
  // is unavailable.
  const visible = window.visualViewport
  const top = visible?.offsetTop ?? 0
  const bottom = top + (visible?.height ?? window.innerHeight)
  // Compares the pill's middle with the viewport's. In a viewport from 0 to 800, a pill from 100
  // to 132 has its middle at 116, above 400, so the list opens down with 668 px of room, a maximum
  // height of 648 px and its top at 140 px.
  const down = (at.top + at.bottom) / 2 < (top + bottom) / 2
  const room = down ? bottom - at.bottom : at.top - top
  panel.dataset.placement = down ? 'down' : 'up'
  // Must be set before `offsetHeight` is read below: an upward panel is placed by its own height,
  // which has to reflect this limit. CSS ignores a negative maximum, hence the floor of 0.
  panel.style.maxHeight = `${Math.max(0, room - EDGE_ROOM)}px`
  panel.style.left = `${at.left}px`
  panel.style.top = `${down ? at.bottom + GAP : at.top - GAP - panel.offsetHeight}px`
}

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
  // A blank search becomes an empty string, which every name includes, so the whole list shows.
  const wanted = search.trim().toLowerCase()
  const found = designers.filter((designer) => designer.name.toLowerCase().includes(wanted))
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the arrow keys of the controls inside
    <div ref={content} onKeyDown={moveThroughList}>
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
        {found.map((designer) => (
          <li key={designer.id}>
            <button
              type="button"
              className="ov-menu-row designer-choice"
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
      {found.length === 0 && (
        <div className="designer-none">
          {loading && '正在加载设计师…'}
          {!loading && search !== '' && '未找到匹配的设计师'}
          {!loading && search === '' && <Button onClick={onRetry}>重新加载设计师</Button>}
        </div>
      )}
    </div>
  )
}

function moveThroughList(event: KeyboardEvent<HTMLElement>): void {
  // While an input method is composing text, the arrow keys belong to its candidate list.
  if (event.nativeEvent.isComposing) return
  walkRows(event.nativeEvent, [...event.currentTarget.querySelectorAll<HTMLElement>('li > button')])
}

import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { keepFocusInside } from './keep-focus-inside'
import { keepPlaced } from './keep-placed'
import { moveMenuFocus } from './move-menu-focus'
import { type Placement, placeBeside } from './place-beside'
import './popover.css'

interface PopoverProps {
  /** The control that opened it; it gets the focus back. */
  opener: RefObject<HTMLElement | null>
  onClose: () => void
  label: string
  placement?: Placement
  /** Puts the panel somewhere else than `placement` can say. */
  place?: (panel: HTMLElement, opener: HTMLElement) => void
  /** "list" for menu rows, "controls" for forms. */
  content?: 'list' | 'controls'
  role?: 'dialog' | 'menu' | 'listbox'
  width?: number
  children: ReactNode
}

/** Mounted means open. A press outside and Escape close it. */
export function Popover({
  opener,
  onClose,
  label,
  placement = { side: 'below', align: 'start' },
  place: placeOwnWay,
  content = 'list',
  role = 'dialog',
  width,
  children,
}: PopoverProps) {
  const panel = useRef<HTMLDivElement>(null)
  const close = useRef(onClose)
  close.current = onClose
  const { side, align } = placement

  useLayoutEffect(() => {
    const element = panel.current
    const target = opener.current
    if (!element || !target) return
    const place = () =>
      placeOwnWay ? placeOwnWay(element, target) : placeBeside(element, target, { side, align })
    return keepPlaced(place, element, target)
  }, [opener, side, align, placeOwnWay])

  useEffect(() => {
    // The panel stands at the end of the page, where Tab would reach it last.
    const element = panel.current
    const target = opener.current
    if (!element?.contains(document.activeElement)) element?.focus({ preventScroll: true })
    return () => {
      // A row that was chosen takes the focus along when it goes.
      if (document.activeElement === document.body) target?.focus()
    }
  }, [opener])

  useEffect(() => {
    function onPointerDown(event: PointerEvent) {
      const pressed = event.target as Node
      if (panel.current?.contains(pressed) || opener.current?.contains(pressed)) return
      // A field that goes while it has the focus would never report that it was left.
      const focused = document.activeElement as HTMLElement | null
      if (panel.current?.contains(focused)) focused?.blur()
      close.current()
    }
    function onKeyDown(event: KeyboardEvent) {
      const element = panel.current
      if (event.isComposing || !element) return
      if (element.contains(document.activeElement)) {
        if (event.key === 'Tab') keepFocusInside(event, element)
        moveMenuFocus(event, element)
      }
      if (event.key !== 'Escape') return
      event.stopPropagation()
      close.current()
      opener.current?.focus()
    }
    document.addEventListener('pointerdown', onPointerDown, true)
    document.addEventListener('keydown', onKeyDown, true)
    return () => {
      document.removeEventListener('pointerdown', onPointerDown, true)
      document.removeEventListener('keydown', onKeyDown, true)
    }
  }, [opener])

  return createPortal(
    <div
      ref={panel}
      className="ov-popover"
      data-content={content}
      role={role}
      aria-label={label}
      style={{ width }}
      tabIndex={-1}
    >
      {children}
    </div>,
    document.body,
  )
}

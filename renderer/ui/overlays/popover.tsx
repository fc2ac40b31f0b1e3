import {
  autoUpdate,
  FloatingFocusManager,
  FloatingNode,
  FloatingPortal,
  FloatingTree,
  flip,
  type Middleware,
  type OpenChangeReason,
  offset,
  type Placement,
  shift,
  useDismiss,
  useFloating,
  useFloatingNodeId,
  useFloatingTree,
  useInteractions,
} from '@floating-ui/react'
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { moveMenuFocus } from '../arrow-key-focus'
import { overlayContainer } from './overlay-container'
import './popover.css'

const GAP = 8
const VIEWPORT_PADDING = 8
const KEEP_IN_VIEWPORT = [
  flip({ padding: VIEWPORT_PADDING, crossAxis: false }),
  shift({ padding: VIEWPORT_PADDING, crossAxis: true }),
]

interface PopoverProps {
  /** The element the popover is anchored to; it gets the focus back on close. */
  opener: RefObject<HTMLElement | null>
  onClose: () => void
  label: string
  placement?: Placement
  /** Replaces the default flip and shift. */
  middleware?: Middleware[]
  /** Selects the padding: "list" for menu items, "controls" for forms. */
  content?: 'list' | 'controls'
  role?: 'dialog' | 'menu' | 'listbox'
  width?: number
  children: ReactNode
}

/**
 * Open while mounted. Closes on an outside press, on Escape and when Tab leaves it. A popover
 * rendered among another's children is nested: using it leaves its parent open.
 */
export function Popover(props: PopoverProps) {
  const isNested = useFloatingTree() !== null
  const panel = <PopoverPanel {...props} />
  return isNested ? panel : <FloatingTree>{panel}</FloatingTree>
}

function PopoverPanel({
  opener,
  onClose,
  label,
  placement = 'bottom-start',
  middleware = KEEP_IN_VIEWPORT,
  content = 'list',
  role = 'dialog',
  width,
  children,
}: PopoverProps) {
  const nodeId = useFloatingNodeId()
  const [anchor, setAnchor] = useState(opener.current)
  // The ref is still empty during render when the opener mounts together with the popover.
  useLayoutEffect(() => setAnchor(opener.current), [opener])

  const { context, elements, floatingStyles, refs } = useFloating({
    nodeId,
    open: true,
    onOpenChange: dismiss,
    elements: { reference: anchor },
    placement,
    strategy: 'fixed',
    // The opening animation uses `transform`.
    transform: false,
    middleware: [offset(GAP), ...middleware],
    whileElementsMounted: autoUpdate,
  })
  const { getFloatingProps } = useInteractions([useDismiss(context)])
  const panel = elements.floating

  function dismiss(_open: boolean, event?: Event, reason?: OpenChangeReason) {
    // Otherwise the same Escape also cancels a surrounding <dialog>.
    if (reason === 'escape-key') event?.preventDefault()
    // A field that unmounts while focused gets no blur event and would not commit its value.
    if (reason === 'outside-press') panel?.querySelector<HTMLElement>(':focus')?.blur()
    onClose()
  }

  // `initialFocus` would run a frame later and take the focus from a child that set it.
  useEffect(() => {
    if (!panel?.contains(document.activeElement)) panel?.focus({ preventScroll: true })
  }, [panel])

  if (!anchor) return null
  const attributes = {
    role,
    'aria-label': label,
    onKeyDown: role === 'menu' ? moveMenuFocus : undefined,
  }
  return (
    <FloatingNode id={nodeId}>
      <FloatingPortal root={overlayContainer(anchor)}>
        <FloatingFocusManager context={context} modal={false} initialFocus={-1}>
          <div
            {...getFloatingProps(attributes)}
            ref={refs.setFloating}
            className="ov-popover"
            data-content={content}
            data-placement={context.placement.startsWith('top') ? 'up' : 'down'}
            style={{ ...floatingStyles, width }}
          >
            {children}
          </div>
        </FloatingFocusManager>
      </FloatingPortal>
    </FloatingNode>
  )
}

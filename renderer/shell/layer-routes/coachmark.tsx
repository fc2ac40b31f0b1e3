/*
 * Shows one tour step as a bubble in a portal on `document.body`, which Floating UI places beside
 * the target and keeps in place while both are mounted. The `spotlight` middleware hands out the
 * target's bounds from that same computation, so the highlight and the bubble follow one
 * measurement. The bubble is mounted but hidden until the bounds have a size, because it must
 * exist to be measured. It takes the focus once visible, and gives it back when the step unmounts.
 */
import {
  arrow,
  autoUpdate,
  flip,
  type Middleware,
  offset,
  shift,
  useFloating,
} from '@floating-ui/react'
import { X } from 'lucide-react'
import {
  type CSSProperties,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
} from 'react'
import { createPortal } from 'react-dom'
import { Button } from '../../ui/button'
import { IconButton } from '../../ui/icon-button'
import './coachmark.css'

const GAP = 18
/**
 * Least distance in pixels to the viewport's edges, both for deciding on a flip and for limiting
 * the shift.
 */
const VIEWPORT_PADDING = 16
/**
 * Keeps the arrow this many pixels away from the bubble's corners.
 */
const ARROW_PADDING = 16

/** Exposes the target's bounds as `middlewareData.spotlight`. */
const spotlight: Middleware = { name: 'spotlight', fn: ({ rects }) => ({ data: rects.reference }) }

/**
 * `step` is printed unchanged, so 1 of 3 reads "1 / 3". Without `onPrevious`, the left button
 * skips the tour through `onClose`.
 */
interface CoachmarkProps {
  target: HTMLElement
  title: string
  description: string
  step: number
  total: number
  actionLabel: string
  onNext: () => void
  onPrevious?: () => void
  onClose: () => void
}

/** One step of a guided tour, with a spotlight on its target. The page stays usable. */
export function Coachmark({
  target,
  title,
  description,
  step,
  total,
  actionLabel,
  onNext,
  onPrevious,
  onClose,
}: CoachmarkProps) {
  const arrowRef = useRef<HTMLElement>(null)
  // The order matters: `flip` and `shift` judge the position after the gap is added, and `arrow`
  // needs the shifted one to point at the target. With the fixed strategy, the bounds from
  // `spotlight` are viewport coordinates and can style the highlight directly.
  const { elements, floatingStyles, middlewareData, placement, refs } = useFloating({
    elements: { reference: target },
    placement: 'right',
    strategy: 'fixed',
    middleware: [
      offset(GAP),
      flip({
        fallbackPlacements: ['bottom-start', 'top-start'],
        crossAxis: false,
        padding: VIEWPORT_PADDING,
      }),
      shift({ crossAxis: true, padding: VIEWPORT_PADDING }),
      arrow({ element: arrowRef, padding: ARROW_PADDING }),
      spotlight,
    ],
    whileElementsMounted: autoUpdate,
  })
  // There is no data before the first computation, and a target that isn't rendered measures 0 by
  // 0; both count as not visible.
  const { x = 0, y = 0, width = 0, height = 0 } = middlewareData.spotlight ?? {}
  const isVisible = width > 0 && height > 0
  // Only one axis is set: y for a bubble at the right, x for one below or above. An offset of 0 is
  // kept.
  const arrowOffset = middlewareData.arrow?.x ?? middlewareData.arrow?.y
  const id = useId()
  useLayoutEffect(() => {
    target.scrollIntoView({ block: 'center', inline: 'nearest' })
  }, [target])
  // A hidden element can't take the focus, so the bubble is passed on only once it is visible.
  useFocusWhileOpen(isVisible ? elements.floating : null)
  useEscape(onClose)

  return createPortal(
    <>
      {isVisible && (
        <div className="coachmark-spotlight" style={{ left: x, top: y, width, height }} />
      )}
      <div
        ref={refs.setFloating}
        className="coachmark"
        role="dialog"
        aria-labelledby={`${id}-title`}
        aria-describedby={`${id}-text`}
        tabIndex={-1}
        data-side={placement.split('-')[0]}
        style={{ ...floatingStyles, visibility: isVisible ? undefined : 'hidden' }}
      >
        <i
          ref={arrowRef}
          className="coachmark-arrow"
          style={{ '--offset': `${arrowOffset}px` } as CSSProperties}
        />
        <header>
          操作引导 {step} / {total}
          <IconButton icon={X} iconSize="small" label="关闭引导" onClick={onClose} />
        </header>
        <h2 id={`${id}-title`}>{title}</h2>
        <p id={`${id}-text`}>{description}</p>
        <footer>
          <Button variant="plain" onClick={onPrevious ?? onClose}>
            {onPrevious ? '上一步' : '跳过引导'}
          </Button>
          <Button onClick={onNext}>{actionLabel}</Button>
        </footer>
      </div>
    </>,
    document.body,
  )
}

function useFocusWhileOpen(bubble: HTMLElement | null): void {
  useEffect(() => {
    // A scroll caused by the focus could move the target out of the center again.
    bubble?.focus({ preventScroll: true })
  }, [bubble])
  // Layout effects run before the effect above, so this still sees the element that had the focus
  // before the bubble took it.
  useLayoutEffect(() => {
    const previouslyFocused = document.activeElement as HTMLElement | null
    return () => previouslyFocused?.focus()
  }, [])
}

function useEscape(onEscape: () => void): void {
  // Lets the listener, which is added once, call the latest `onEscape`.
  const handleEscape = useEffectEvent(onEscape)
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      // During text composition, Escape belongs to the input method.
      if (event.key !== 'Escape' || event.isComposing) return
      // Keeps the editor behind the guide from handling the same Escape.
      event.stopPropagation()
      event.preventDefault()
      handleEscape()
    }
    // The capture phase lets this run before handlers on the elements inside the document.
    document.addEventListener('keydown', onKeyDown, true)
    return () => document.removeEventListener('keydown', onKeyDown, true)
  }, [])
}

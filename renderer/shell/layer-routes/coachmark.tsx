import { X } from 'lucide-react'
import {
  type CSSProperties,
  type RefObject,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { Button } from '../../ui/button'
import { IconButton } from '../../ui/icon-button'
import { keepPlaced } from '../../ui/keep-placed'
import './coachmark.css'
import { type CoachmarkPlace, coachmarkWidth, placeCoachmark } from './place-coachmark'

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

/** One bubble of a guide, with a light on what it explains; the page stays usable around it. */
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
  const bubble = useRef<HTMLDivElement>(null)
  const place = useCoachmarkPlace(target, bubble)
  const id = useId()
  useFocusWhileOpen(bubble, place !== undefined)
  useEscape(onClose)

  return createPortal(
    <>
      {place && <div className="coachmark-light" style={lightAround(place.target)} />}
      <div
        ref={bubble}
        className="coachmark"
        role="dialog"
        aria-labelledby={`${id}-title`}
        aria-describedby={`${id}-text`}
        tabIndex={-1}
        data-side={place?.side}
        style={{
          left: place?.x,
          top: place?.y,
          width: coachmarkWidth(windowSize()),
          visibility: place ? undefined : 'hidden',
        }}
      >
        <i
          className="coachmark-arrow"
          style={{ '--along': `${place?.arrow}px` } as CSSProperties}
        />
        <header>
          操作引导 {step} / {total}
          <IconButton icon={X} iconSize="small" label="关闭引导" onClick={onClose} />
        </header>
        <h2 id={`${id}-title`}>{title}</h2>
        <p id={`${id}-text`}>{description}</p>
        <footer>
          <Button kind="plain" onClick={onPrevious ?? onClose}>
            {onPrevious ? '上一步' : '跳过引导'}
          </Button>
          <Button onClick={onNext}>{actionLabel}</Button>
        </footer>
      </div>
    </>,
    document.body,
  )
}

type MeasuredPlace = CoachmarkPlace & { target: DOMRect }

/** Nothing while the target is not to be seen. */
function useCoachmarkPlace(
  target: HTMLElement,
  bubble: RefObject<HTMLElement | null>,
): MeasuredPlace | undefined {
  const [place, setPlace] = useState<MeasuredPlace>()
  useLayoutEffect(() => {
    const element = bubble.current!
    const measure = () => {
      const box = target.getBoundingClientRect()
      const size = { width: element.offsetWidth, height: element.offsetHeight }
      const isSeen = box.width > 0 && box.height > 0
      setPlace(isSeen ? { ...placeCoachmark(box, size, windowSize()), target: box } : undefined)
    }
    target.scrollIntoView({ block: 'center', inline: 'nearest' })
    return keepPlaced(measure, element, target)
  }, [target, bubble])
  return place
}

function useFocusWhileOpen(bubble: RefObject<HTMLElement | null>, isPlaced: boolean): void {
  useEffect(() => {
    if (isPlaced) bubble.current?.focus({ preventScroll: true })
  }, [bubble, isPlaced])
  useLayoutEffect(() => {
    const before = document.activeElement as HTMLElement | null
    return () => before?.focus()
  }, [])
}

function useEscape(onEscape: () => void): void {
  const leave = useEffectEvent(onEscape)
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'Escape' || event.isComposing) return
      // The editor behind the guide must not take this key for its own.
      event.stopPropagation()
      event.preventDefault()
      leave()
    }
    document.addEventListener('keydown', onKeyDown, true)
    return () => document.removeEventListener('keydown', onKeyDown, true)
  }, [])
}

function lightAround({ left, top, width, height }: DOMRect) {
  return { left, top, width, height }
}

function windowSize() {
  return { width: window.innerWidth, height: window.innerHeight }
}

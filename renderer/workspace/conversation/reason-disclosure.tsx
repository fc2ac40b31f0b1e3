import { ChevronDown, ChevronUp } from 'lucide-react'
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { IconButton } from '../../ui/icon-button'
import './reason-disclosure.css'

interface ReasonDisclosureProps {
  text: string
  /** The number of lines shown while collapsed. */
  lines: number
  /** Completes the toggle's accessible name. */
  label: string
  className?: string
}

/** Text clamped to `lines`, with a toggle if it overflows. Use the text as the React `key`. */
export function ReasonDisclosure({ text, lines, label, className = '' }: ReasonDisclosureProps) {
  const paragraph = useRef<HTMLParagraphElement>(null)
  const [open, setOpen] = useState(false)
  const [overflows, setOverflows] = useState(false)

  useEffect(() => {
    const element = paragraph.current!
    const measure = () => {
      if (element.clientWidth === 0) return
      const lineHeight = Number.parseFloat(getComputedStyle(element).lineHeight)
      setOverflows(element.scrollHeight > lines * lineHeight + 1)
    }
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    // A late font can change the text's height without resizing the clamped paragraph.
    document.fonts.addEventListener('loadingdone', measure)
    return () => {
      observer.disconnect()
      document.fonts.removeEventListener('loadingdone', measure)
    }
  }, [lines])

  return (
    <div className={`reason-disclosure ${className} ${open ? 'is-expanded' : ''}`}>
      <p ref={paragraph} style={{ '--lines': lines } as CSSProperties}>
        {text}
      </p>
      {overflows && (
        <IconButton
          icon={open ? ChevronUp : ChevronDown}
          iconSize="chevron"
          size="small"
          label={`${open ? '收起' : '展开'}${label}`}
          aria-expanded={open}
          onClick={() => setOpen(!open)}
        />
      )}
    </div>
  )
}

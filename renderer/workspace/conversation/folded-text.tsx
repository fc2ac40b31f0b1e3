import { ChevronDown, ChevronUp } from 'lucide-react'
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { IconButton } from '../../ui/icon-button'
import './folded-text.css'

interface FoldedTextProps {
  text: string
  /** So many lines show at first. */
  lines: number
  /** Names the text in the toggle's label. */
  label: string
  className?: string
}

/** A text that opens on demand when it is longer than its lines; key it by the text. */
export function FoldedText({ text, lines, label, className = '' }: FoldedTextProps) {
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
    // A font that arrives later may change the text's length and not the paragraph's size.
    document.fonts.addEventListener('loadingdone', measure)
    return () => {
      observer.disconnect()
      document.fonts.removeEventListener('loadingdone', measure)
    }
  }, [lines])

  return (
    <div className={`folded-text ${className} ${open ? 'is-expanded' : ''}`}>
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

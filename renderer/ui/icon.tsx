import type { LucideIcon } from 'lucide-react'

const PIXELS = { ordinary: 18, small: 16, chevron: 14 }

/** An outline icon in the line width of the design; it never speaks to assistive technology. */
export function Icon({
  of: Glyph,
  size = 'ordinary',
  className,
}: {
  of: LucideIcon
  size?: keyof typeof PIXELS
  className?: string
}) {
  return (
    <Glyph
      size={PIXELS[size]}
      strokeWidth={1.75}
      absoluteStrokeWidth
      className={className}
      aria-hidden
    />
  )
}

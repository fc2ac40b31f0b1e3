import type { LucideIcon } from 'lucide-react'

const PIXELS = { regular: 18, small: 16, chevron: 14 }

/** A decorative outline icon with the design's stroke width. */
export function Icon({
  of: Glyph,
  size = 'regular',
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

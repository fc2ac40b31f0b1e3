/*
 * Shows the flame logo as an image in the requested color and switches to an inline drawing when
 * loading fails. Both forms share the class name and are hidden from assistive technology, so a
 * visible or hidden label must come from the caller.
 */
import { useState } from 'react'
import { StaticAssets } from '../static-assets'

/**
 * The second outline lies inside the first; the evenodd fill rule turns it into a hole.
 */
const FLAME =
  'M11.8 1.1C20.6 3.5 27 10.5 27 19.5A11 11 0 1 1 6.47 14C9.27 9.15 14.4 6.9 11.8 1.1ZM14.03 11.85C18.16 12.98 21.17 16.27 21.17 20.5A5.17 5.17 0 1 1 11.52 17.91C12.84 15.64 15.25 14.58 14.03 11.85Z'

interface FlameLogoProps {
  color: 'red' | 'white'
  className?: string
}

/** The logo from object storage, with an inline SVG as fallback. */
export function FlameLogo({ color, className = 'flame-logo' }: FlameLogoProps) {
  // Never reset, so the SVG stays until the component is remounted.
  const [failed, setFailed] = useState(false)
  if (failed) {
    return (
      <svg
        className={className}
        viewBox="0 0 32 32"
        fill={color === 'red' ? 'var(--flame)' : 'var(--on-flame)'}
        aria-hidden
        data-brand-glyph="flame"
      >
        <path fillRule="evenodd" d={FLAME} />
      </svg>
    )
  }
  const { logoRedTransparent, logoWhiteTransparent } = StaticAssets
  return (
    <img
      className={className}
      src={color === 'red' ? logoRedTransparent : logoWhiteTransparent}
      alt=""
      aria-hidden
      data-brand-glyph="flame"
      onError={() => setFailed(true)}
    />
  )
}

/*
 * Draws the two-character wordmark as inline SVG that takes its color from the surrounding text.
 * Each glyph's transform shrinks font units by 0.026, flips y and puts the baseline at 28, so a
 * top edge at 838 lands near 6.2 inside the 33-high view box. The second glyph starts at 23.92,
 * which is 920 font units.
 */
import type { ComponentProps } from 'react'

/** The brand name's two characters as outlines, in font units with y pointing up. */
export const BrandWordmarkGlyphs = [
  {
    d: 'M402 746L134 746L134 134L402 134L402 42L42 42L42 838L402 838ZM396 676Q355 417 230 217L158 263Q273 447 308 676ZM238 616L414 282L338 242L162 576ZM637 872Q604 672 507 539L433 593Q516 708 543 872ZM546 746L887 746L822 519L734 545L765 654L546 654ZM702 598Q702 197 495 -12L429 52Q610 235 610 598ZM695 440Q737 199 890 53L826 -13Q651 153 601 440Z',
    transform: 'translate(0 28) scale(0.026 -0.026)',
  },
  {
    d: 'M257 838L257 420Q257 157 102 -13L30 53Q159 195 159 420L159 838ZM166 838L685 838L685 216Q685 137 756 137L793 137L793 268L891 268L891 39L756 39Q587 39 587 216L587 740L166 740ZM510 446Q510 410 484 384Q458 358 422 358Q386 358 360 384Q334 410 334 446Q334 482 360 508Q386 534 422 534Q458 534 484 508Q510 482 510 446Z',
    transform: 'translate(23.92 28) scale(0.026 -0.026)',
  },
] as const

export function BrandWordmark({
  className = 'brand-wordmark',
  ...rest
}: Omit<ComponentProps<'svg'>, 'children'>) {
  // Caller props are spread first, so the fixed view box, fill and accessibility attributes
  // override them.
  return (
    <svg
      {...rest}
      className={className}
      viewBox="0 0 48 33"
      fill="currentColor"
      aria-hidden
      focusable="false"
      data-brand-wordmark="orvanta"
    >
      {BrandWordmarkGlyphs.map((glyph) => (
        <path key={glyph.transform} d={glyph.d} transform={glyph.transform} />
      ))}
    </svg>
  )
}

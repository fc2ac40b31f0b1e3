/*
 * Keeps the flame and the wordmark as path data and scales them into SVG fragments. The wordmark
 * is used only in the lockup, while the flame also stands alone in the logo and can be placed in
 * other drawings.
 */
import { type Drawing, drawing } from './drawing'

export const FLAME_RED = '#c8321a'

/**
 * Drawn on a 32-unit square. The second outline lies inside the first and becomes a hole through
 * the even-odd fill rule set in flame.
 */
const FLAME =
  'M11.8 1.1C20.6 3.5 27 10.5 27 19.5A11 11 0 1 1 6.47 14C9.27 9.15 14.4 6.9 11.8 1.1ZM14.03 11.85C18.16 12.98 21.17 16.27 21.17 20.5A5.17 5.17 0 1 1 11.52 17.91C12.84 15.64 15.25 14.58 14.03 11.85Z'

/**
 * The outlines have y pointing up, so the negative y scale turns them upright. The second
 * character starts 23.92 to the right, which is 920 path units at a scale of 0.026.
 */
const WORDMARK = `<path transform="translate(0 28) scale(0.026 -0.026)" d="M402 746L134 746L134 134L402 134L402 42L42 42L42 838L402 838ZM396 676Q355 417 230 217L158 263Q273 447 308 676ZM238 616L414 282L338 242L162 576ZM637 872Q604 672 507 539L433 593Q516 708 543 872ZM546 746L887 746L822 519L734 545L765 654L546 654ZM702 598Q702 197 495 -12L429 52Q610 235 610 598ZM695 440Q737 199 890 53L826 -13Q651 153 601 440Z"/><path transform="translate(23.92 28) scale(0.026 -0.026)" d="M257 838L257 420Q257 157 102 -13L30 53Q159 195 159 420L159 838ZM166 838L685 838L685 216Q685 137 756 137L793 137L793 268L891 268L891 39L756 39Q587 39 587 216L587 740L166 740ZM510 446Q510 410 484 384Q458 358 422 358Q386 358 360 384Q334 410 334 446Q334 482 360 508Q386 534 422 534Q458 534 484 508Q510 482 510 446Z"/>`

/**
 * Size 32 leaves the path unscaled, and 512 enlarges it 16 times.
 */
export function flame(color: string, { x = 0, y = 0, size = 32 } = {}): string {
  return `<path transform="translate(${x} ${y}) scale(${size / 32})" fill="${color}" fill-rule="evenodd" d="${FLAME}"/>`
}

/** The logo: a white flame on a red tile, with the two-character wordmark beside it. */
export function lockup(x: number, y: number, size: number, ink = '#22201c'): string {
  // Everything follows from size. At 36 the flame is inset by 6 and 24 wide, and the wordmark
  // starts 43.92 to the right of x.
  return `<rect x="${x}" y="${y}" width="${size}" height="${size}" rx="${size * 0.22}" fill="${FLAME_RED}"/>${flame('#fff', { x: x + size / 6, y: y + size / 6, size: (size * 2) / 3 })}<g transform="translate(${x + size * 1.22} ${y}) scale(${size / 33})" fill="${ink}">${WORDMARK}</g>`
}

export function logo(color: string): Drawing {
  return drawing(512, 512, flame(color, { size: 512 }))
}

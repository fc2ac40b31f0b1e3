/*
 * Builds the avatars once, when the module loads, by placing a figure on a filled circle. The
 * figures are drawn on a 32-unit grid and enlarged together with the circle.
 */
import { flame } from './brand'
import { type Drawing, drawing } from './drawing'

const SIZE = 384

/**
 * The scale is 384 / 32 = 12, so the circle of radius 16 touches all four edges and the corners
 * stay transparent.
 */
function avatar(ground: string, figure: string): Drawing {
  return drawing(
    SIZE,
    SIZE,
    `<g transform="scale(${SIZE / 32})"><circle cx="16" cy="16" r="16" fill="${ground}"/>${figure}</g>`,
  )
}

export const DESIGNER_AVATARS = {
  qinghe: avatar(
    '#2f5340',
    '<g fill="#ece0bd"><path d="M15.4 23.8C9 23.4 5.6 18.4 5.4 11.2C11.4 13.4 15.2 17.6 15.4 23.8Z"/><path d="M15.8 23.8C15.6 15 20.2 9.2 27.8 8.2C27.8 17.6 23.4 23.2 15.8 23.8Z"/></g>',
  ),
  mobai: avatar(
    '#ddd6c7',
    '<circle cx="20.7" cy="16" r="8.2" fill="none" stroke="#2a2723" stroke-width="1.7"/><circle cx="12.8" cy="16" r="7.8" fill="#2a2723"/>',
  ),
  ayan: avatar('#c99a49', '<path d="M4 26.6L12.7 10.5L18 19.5L22 13.8L28 26.6Z" fill="#3a3026"/>'),
  suxiaoman: avatar(
    '#3d5873',
    '<g fill="#f0dfb4"><path d="M6 21A10 10.6 0 0 1 26 21Z"/><rect x="5.4" y="22.8" width="21.2" height="2.6"/></g>',
  ),
}

/**
 * At size 18 and x 7 the flame's box spans 7 to 25, which centres it across the 32 units.
 */
export const GUEST_AVATAR: Drawing = avatar('#e4e2da', flame('#c8321a', { x: 7, y: 6, size: 18 }))

/** SVG definitions shared by all posters. */
export const PERSIMMON_DEFS = `<defs>
<radialGradient id="skin" cx=".36" cy=".3" r=".85"><stop offset="0" stop-color="#f79a4b"/><stop offset=".42" stop-color="#e8692a"/><stop offset=".78" stop-color="#cb4716"/><stop offset="1" stop-color="#9c2f0f"/></radialGradient>
<radialGradient id="skin-above" cx=".4" cy=".36" r=".75"><stop offset="0" stop-color="#f58f42"/><stop offset=".6" stop-color="#e4642a"/><stop offset="1" stop-color="#b83f13"/></radialGradient>
<linearGradient id="leaf-light" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="#8a8f4c"/><stop offset="1" stop-color="#4c5a34"/></linearGradient>
<linearGradient id="leaf-dark" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="#6f7a45"/><stop offset="1" stop-color="#39472f"/></linearGradient>
<g id="persimmon">
<path d="M0 -66C36 -86 108 -74 110 -6C112 54 58 84 0 84C-58 84 -112 54 -110 -6C-108 -74 -36 -86 0 -66Z" fill="url(#skin)"/>
<path d="M-78 -22C-74 -46 -56 -58 -40 -60C-54 -46 -64 -30 -66 -8C-72 -6 -79 -10 -78 -22Z" fill="#ffd9ae" fill-opacity=".55"/>
<path d="M-6 -66C-30 -98 -72 -92 -86 -66C-62 -58 -30 -48 -6 -60Z" fill="url(#leaf-dark)"/>
<path d="M6 -66C30 -98 72 -92 86 -66C62 -58 30 -48 6 -60Z" fill="url(#leaf-dark)"/>
<path d="M0 -72C-26 -66 -36 -42 -26 -20C-6 -30 10 -46 8 -66Z" fill="url(#leaf-light)"/>
<path d="M0 -72C24 -68 42 -46 34 -26C14 -32 -4 -48 -6 -66Z" fill="url(#leaf-light)"/>
<path d="M-5 -66C-5 -84 -3 -92 2 -104L11 -101C7 -90 6 -80 7 -66Z" fill="#4b4029"/>
</g>
<path id="sepal" d="M0 0C-30 -12 -34 -44 0 -62C34 -44 30 -12 0 0Z" fill="url(#leaf-light)"/>
<g id="persimmon-above">
<path d="M-92 -30C-96 -78 -50 -104 0 -98C52 -104 96 -76 94 -28C104 24 92 84 34 94C-10 104 -74 98 -90 44C-98 18 -96 -6 -92 -30Z" fill="url(#skin-above)"/>
<path d="M-66 -44C-54 -70 -30 -80 -8 -80" stroke="#ffd5a6" stroke-width="9" stroke-linecap="round" fill="none" stroke-opacity=".6"/>
<use href="#sepal" transform="rotate(45)"/><use href="#sepal" transform="rotate(135)"/><use href="#sepal" transform="rotate(225)"/><use href="#sepal" transform="rotate(315)"/>
<circle r="9" fill="#3c3822"/>
</g>
</defs>`

/**
 * Position, angle in degrees and size factor of a shape. Without rotate and scale, the shape is
 * only moved.
 */
interface Placement {
  x: number
  y: number
  rotate?: number
  scale?: number
}

/**
 * Refers to the shape by id, so the drawing must also contain PERSIMMON_DEFS, which composeImage
 * puts before the artwork. The fruit reaches about 110 units to either side of its origin, and its
 * stem 104 above it. At a scale of 0.46 it is therefore about 101 wide.
 */
export function persimmon(place: Placement): string {
  return `<use href="#persimmon" ${transform(place)}/>`
}

/**
 * Places the top view, whose origin is the middle of the four sepals, so rotation turns the fruit
 * around its calyx.
 */
export function persimmonFromAbove(place: Placement): string {
  return `<use href="#persimmon-above" ${transform(place)}/>`
}

/**
 * The leaf's base lies at the origin and its tip 168 units to the right. The given point is thus
 * where the leaf is attached, and rotating swings the tip around it. The shade completes the id of
 * a gradient in PERSIMMON_DEFS.
 */
export function leaf(place: Placement, shade: 'light' | 'dark'): string {
  return `<g ${transform(place)}><path d="M0 0C30 -46 96 -58 168 -16C110 26 40 34 0 0Z" fill="url(#leaf-${shade})"/><path d="M4 0C50 -12 100 -18 158 -15" stroke="#2b3524" stroke-width="2.4" fill="none" stroke-opacity=".45"/></g>`
}

/** A soft round shadow; a gradient draws many times faster than a blur. */
export function softShadow(
  { x, y, rx, ry }: { x: number; y: number; rx: number; ry: number },
  color: string,
  opacity: number,
): string {
  // Ids are shared by the whole SVG document. Since this one is built from the center alone, two
  // shadows need different centers to keep their own color and opacity.
  const id = `shadow-${x}-${y}`
  // The color stays at full opacity up to 62% of the radius and fades to nothing at the rim. The
  // gradient takes its size from the ellipse's bounding box, so it flattens along with the
  // ellipse.
  return `<radialGradient id="${id}"><stop offset=".62" stop-color="${color}" stop-opacity="${opacity}"/><stop offset="1" stop-color="${color}" stop-opacity="0"/></radialGradient><ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="url(#${id})"/>`
}

/**
 * SVG applies the list from right to left: scale, rotate, then move. The shape therefore turns
 * around its own origin, and x and y are not scaled. With a scale of 0.5 at x 100, a point at 110
 * lands at 155.
 */
function transform({ x, y, rotate = 0, scale = 1 }: Placement): string {
  return `transform="translate(${x} ${y}) rotate(${rotate}) scale(${scale})"`
}

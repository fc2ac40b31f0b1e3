/*
 * Draws schematic application windows out of bars, cards, buttons and posters. A shared frame with
 * a sidebar carries three of the four windows, while the layer window builds its own panels.
 * Coordinates are absolute on a canvas of 1440 by 900. Parts are painted in the order given, so
 * backgrounds have to come before what lies on them.
 */
import { FLAME_RED, lockup } from './brand'
import { type Drawing, drawing, type Part, poster } from './drawing'

const INK = '#22201c'
const LINE = '#dfdcd3'
const SHEET = '#fffefb'

/** A simplified view of the client's window around the given page, 1440 by 900. */
function clientWindow(...page: Part[]): Drawing {
  // The remainder varies the widths without randomness, so the picture is the same each time. Rows
  // 0, 1 and 2 get 150, 113 and 136, and no bar is 90 or narrower.
  const rows = [0, 1, 2, 3, 4, 5, 6].map((row) =>
    bar(44, 236 + row * 62, 150 - ((row * 37) % 60), '#a5a39b'),
  )
  return drawing(
    1440,
    900,
    `<rect width="1440" height="900" fill="#ededeb"/><path d="M278 900V60a12 12 0 0 1 12-12H1440V900Z" fill="#f8f7f3" stroke="${LINE}"/>`,
    lockup(20, 72, 36),
    `<rect x="12" y="140" width="254" height="40" rx="8" fill="${SHEET}"/>${bar(44, 156, 84, INK)}`,
    ...rows,
    ...page,
  )
}

/**
 * The poster's default height is 66 * 4 / 3 = 88, so it spans 480 to 568 and stays within the
 * card, which ends at 630.
 */
export function homeWindow(): Drawing {
  return clientWindow(
    bar(480, 300, 300, '#a5a39b'),
    bar(480, 340, 470, INK, 30),
    card(480, 460, 760, 170),
    bar(600, 490, 560, '#46443d'),
    bar(600, 516, 380, '#46443d'),
    button(1190, 580, 36),
    poster('persimmon-gift-box', { x: 496, y: 480, width: 66 }),
  )
}

/**
 * Each poster name expands to a thumbnail and two bars. Rows are 112 apart and thumbnails 88 tall,
 * so the fourth ends at 584, inside the card that ends at 610. A fifth row would run over its
 * edge.
 */
export function deliveryWindow(): Drawing {
  return clientWindow(
    `<rect x="790" y="48" width="650" height="852" fill="#e4e3e0"/>`,
    poster('persimmon-cover', { x: 870, y: 110, width: 480 }),
    card(330, 130, 420, 480),
    ...(
      ['persimmon-cover', 'persimmon-drying', 'persimmon-gift-box', 'mid-autumn-night'] as const
    ).flatMap((name, row) => [
      poster(name, { x: 350, y: 160 + row * 112, width: 66 }),
      bar(440, 180 + row * 112, 120, INK),
      bar(440, 206 + row * 112, 180, '#a5a39b'),
    ]),
    card(330, 730, 420, 120),
    button(1290, 800, 110),
  )
}

/**
 * Rows 0 and 4 of the left panel are dark and start at 20, like group headings, while the others
 * are lighter and indented to 44. The white outline comes last because it lies on top of the
 * second poster, which covers 714 to 1134 across.
 */
export function layersWindow(): Drawing {
  return drawing(
    1440,
    900,
    `<rect width="1440" height="900" fill="#e4e3e0"/><rect width="1440" height="48" fill="#ededeb"/><rect y="48" width="220" height="852" fill="#f8f7f3"/><rect x="1170" y="48" width="270" height="852" fill="#f8f7f3"/>`,
    lockup(12, 10, 28),
    ...[0, 1, 2, 3, 4, 5, 6, 7].map((row) =>
      bar(row % 4 ? 44 : 20, 90 + row * 36, 110 - ((row * 29) % 40), row % 4 ? '#62625b' : INK),
    ),
    ...[0, 1, 2, 3, 4].map(
      (row) => `${card(1186, 90 + row * 52, 115, 32)}${card(1309, 90 + row * 52, 115, 32)}`,
    ),
    poster('persimmon-cover', { x: 262, y: 180, width: 420 }),
    poster('persimmon-cover', { x: 714, y: 180, width: 420 }),
    '<g fill="none" stroke="#fff" stroke-width="2"><rect x="1030" y="202" width="66" height="270"/></g>',
  )
}

/**
 * Row 0 is falsy, so the first entry of the list gets the dark colour, as if it were selected.
 */
export function modelsWindow(): Drawing {
  return clientWindow(
    bar(330, 110, 120, INK, 20),
    card(330, 170, 220, 640),
    ...[0, 1, 2].map((row) => bar(350, 200 + row * 48, 130, row ? '#62625b' : INK)),
    ...[0, 1, 2, 3, 4, 5, 6].map(
      (row) => `${bar(600, 192 + row * 64, 70, '#62625b')}${card(740, 180 + row * 64, 520, 36)}`,
    ),
    button(740, 660, 110),
  )
}

/**
 * A corner radius of half the height gives fully rounded ends.
 */
function bar(x: number, y: number, width: number, color: string, height = 10): string {
  return `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${height / 2}" fill="${color}"/>`
}

/**
 * Returns plain markup, so callers can join several cards into one part, as the layer window does
 * with its pairs.
 */
function card(x: number, y: number, width: number, height: number): string {
  return `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="10" fill="${SHEET}" stroke="#c6c3b9"/>`
}

function button(x: number, y: number, width: number): string {
  return `<rect x="${x}" y="${y}" width="${width}" height="36" rx="8" fill="${FLAME_RED}"/>`
}

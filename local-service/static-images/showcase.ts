/*
 * Composes the larger illustrations, from poster arrangements to product scenes, as fixed SVG
 * markup with a few computed positions. Each function returns a new drawing and keeps no state.
 * Backgrounds come first in every scene that has one, since later elements cover earlier ones.
 * Colours or a width are passed in where one scene serves several images.
 */
import { lockup } from './brand'
import { type Drawing, drawing, lettering, poster } from './drawing'

/** The four posters on a transparent background, for the sign-in page. */
export function posterGallery(): Drawing {
  // The right column holds three posters of 334 with gaps of 32, which end at 334, 700 and 1066,
  // level with the large poster. The heights are given explicitly because the default ratio would
  // yield fractions, such as 333.33 for a width of 250.
  return drawing(
    1082,
    1066,
    poster('persimmon-cover', { x: 0, y: 0, width: 800, height: 1066 }),
    poster('persimmon-drying', { x: 832, y: 0, width: 250, height: 334 }),
    poster('persimmon-gift-box', { x: 832, y: 366, width: 250, height: 334 }),
    poster('mid-autumn-night', { x: 832, y: 732, width: 250, height: 334 }),
  )
}

export function studio(): Drawing {
  // The wall and its posters come before the floor, the desk and the objects, which are painted
  // over them.
  return drawing(
    1600,
    1000,
    '<rect width="1600" height="1000" fill="#e9e3d6"/>',
    ...(['persimmon-cover', 'persimmon-drying', 'mid-autumn-night'] as const).map((name, index) => {
      // The posters start at 250, 630 and 1010. Each frame is 324 wide, which leaves 56 between
      // neighbours.
      const x = 250 + index * 380
      // Extends 12 beyond the 300 by 400 poster on every side, so it shows as a border.
      const frame = `<rect x="${x - 12}" y="108" width="324" height="424" fill="#fffefb" stroke="#cfc7b6" stroke-width="2"/>`
      const hung = poster(name, { x, y: 120, width: 300 })
      // The frame must precede the poster, or it would hide it. Spreading the poster keeps its
      // faces, which a plain string would lose.
      return { ...hung, elements: frame + hung.elements }
    }),
    `<rect y="760" width="1600" height="240" fill="#8d6a3c"/><rect y="760" width="1600" height="14" fill="#b48c55"/>
<path d="M560 600h480a16 16 0 0 1 16 16v144H544V616a16 16 0 0 1 16-16Z" fill="#383836"/><path d="M480 760h640l30 24H450Z" fill="#d0cfc9"/>
<path d="M1330 760V640l-70-66" stroke="#383836" stroke-width="12" fill="none" stroke-linecap="round" stroke-linejoin="round"/><path d="M1196 622l78-78 34 44Z" fill="#c8321a"/><ellipse cx="1330" cy="766" rx="62" ry="14" fill="#383836"/>
<rect x="260" y="664" width="92" height="100" rx="10" fill="#2f5340"/><path d="M284 664L270 560M306 664V540M330 664L350 566" stroke="#c99a49" stroke-width="9" stroke-linecap="round"/>`,
  )
}

interface EarbudColors {
  /**
   * The inner and the outer colour of the radial gradient, in that order.
   */
  ground: [string, string]
  body: string
  shade: string
}

export function earbuds({ ground, body, shade }: EarbudColors): Drawing {
  // Drawn around its own origin so that it can be used twice. The second copy is mirrored with a
  // negative x scale, and the two sit at 440 and 760, equally far from the middle at 600.
  const bud = `<ellipse cx="-26" cy="6" rx="34" ry="44" fill="${shade}"/><rect x="14" y="20" width="52" height="220" rx="26" fill="${body}"/><circle cx="20" r="82" fill="${body}"/><path d="M-34 -34A72 72 0 0 1 36 -68" stroke="#fff" stroke-opacity=".5" stroke-width="12" stroke-linecap="round" fill="none"/><rect x="30" y="190" width="20" height="5" rx="2.5" fill="${shade}"/>`
  // The gradient is found by its id, so the id has to stay unique if this drawing is ever combined
  // with another in one document.
  return drawing(
    1200,
    900,
    `<radialGradient id="light" cx=".4" cy=".35" r=".9"><stop offset="0" stop-color="${ground[0]}"/><stop offset="1" stop-color="${ground[1]}"/></radialGradient><rect width="1200" height="900" fill="url(#light)"/>
<ellipse cx="600" cy="770" rx="400" ry="34" fill="#000" fill-opacity=".18"/><rect x="300" y="560" width="600" height="200" rx="92" fill="${body}"/><rect x="300" y="632" width="600" height="5" fill="${shade}"/><circle cx="600" cy="690" r="7" fill="#f79a4b"/>
<g transform="translate(440 290) rotate(-14)">${bud}</g><g transform="translate(760 290) scale(-1 1) rotate(-14)">${bud}</g>`,
  )
}

/**
 * Painted from back to front: sky and disc, skyline, ground, path, then the figure. The figure
 * consists of thick strokes that take colour and width from their group, except where a path sets
 * its own, such as 34 for the upper limbs and 44 for the lower ones.
 */
export function nightRunner(): Drawing {
  return drawing(
    1200,
    1600,
    `<linearGradient id="night" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#141c2e"/><stop offset="1" stop-color="#39506b"/></linearGradient><rect width="1200" height="1600" fill="url(#night)"/><circle cx="860" cy="380" r="190" fill="#f2d9a0"/>
<path d="M0 1010V800h120V660h130v200h110V720h90v180h160V620h120v280h130V760h100v140h120V690h120v320Z" fill="#101726"/><path d="M0 1000H1200V1600H0Z" fill="#232f42"/><path d="M560 1000h80l420 600H140Z" fill="#2f3d54"/><path d="M600 1040v90M600 1200v130M600 1400v170" stroke="#f2d9a0" stroke-width="12" stroke-linecap="round"/>
<g stroke="#e8692a" stroke-width="58" stroke-linecap="round" stroke-linejoin="round" fill="none"><path d="M640 800L580 1020"/><path d="M636 810L520 880L450 790M640 820L730 910L830 860" stroke-width="34"/><path d="M580 1030L700 1130L640 1300M580 1030L480 1170L320 1150" stroke="#f4e6c6" stroke-width="44"/></g><circle cx="670" cy="700" r="54" fill="#f4e6c6"/><path d="M606 850l56 16" stroke="#fff" stroke-width="14"/>`,
  )
}

/**
 * The device is drawn around 0, 0, then turned by 12 degrees and moved to 600, 980. Its shadow is
 * inside the same group and therefore turns with it. The two lines of text use different weights,
 * so the drawing carries two faces.
 */
export function officeMouse(): Drawing {
  return drawing(
    1200,
    1600,
    `<linearGradient id="desk" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="#eef0ea"/><stop offset="1" stop-color="#c9d2c4"/></linearGradient><rect width="1200" height="1600" fill="url(#desk)"/><rect x="170" y="540" width="860" height="880" rx="60" fill="#2f5340"/>
<g transform="translate(600 980) rotate(12)"><ellipse cx="16" cy="26" rx="196" ry="304" fill="#000" fill-opacity=".22"/><rect x="-180" y="-290" width="360" height="580" rx="180" fill="#f8f7f3"/><path d="M0 -290V-40M-178 -30Q0 30 178 -30" stroke="#c6c3b9" stroke-width="6" fill="none"/><rect x="-20" y="-210" width="40" height="110" rx="20" fill="#e8692a"/></g>`,
    lettering('安静，也准确', { x: 170, y: 290, size: 130, weight: 900, color: '#22302a' }),
    lettering('静音微动 · 一次充电用九十天', {
      x: 176,
      y: 380,
      size: 44,
      weight: 500,
      color: '#4c5a50',
    }),
  )
}

/**
 * All measures are fractions of the width, so every size has the same layout. A width of 600 gives
 * a height of 800 and a lockup of 45, and 1500 gives 2000 and 112.5.
 */
export function invitation(width: number): Drawing {
  const height = (width * 4) / 3
  return drawing(
    width,
    height,
    poster('mid-autumn-night', { x: 0, y: 0, width }, { headline: '来欧凡，把想法交给设计师' }),
    lockup(width * 0.084, width * 0.075, width * 0.075, '#fbedc9'),
  )
}

/** A placeholder: the local service has no account that a QR code could link to. */
export function contactCard(): Drawing {
  // The text is anchored in its middle, so x 300 centres it on the 600-wide card whatever its
  // length.
  return drawing(
    600,
    600,
    '<rect width="600" height="600" fill="#fffefb"/><path d="M60 110V60h50M490 60h50v50M540 490v50h-50M110 540H60v-50" stroke="#85837a" stroke-width="4" fill="none"/>',
    lockup(198, 200, 84),
    lettering('本地服务没有公众号', {
      x: 300,
      y: 380,
      size: 32,
      weight: 500,
      color: '#46443d',
      anchor: 'middle',
    }),
  )
}

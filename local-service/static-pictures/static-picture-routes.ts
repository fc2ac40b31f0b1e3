/*
 * Serves a table of drawings over GET, each under a folder name that carries a version. SVG paths
 * return their markup at full size, and all others are rendered to PNG, reduced in width if the
 * query names a style.
 */
import { notFound } from '../http/refusal'
import type { Route, ServiceAnswer, ServiceRequest } from '../http/route'
import { renderSvg, svgDocument } from '../pictures/render-svg'
import type { Drawing } from './drawing'
import { STATIC_PICTURES } from './static-pictures'

const STATIC_FOLDER = '/static/v20260615-lossless'

/** Widest result of each image style; pictures are never enlarged. */
const STYLE_WIDTHS: Readonly<Record<string, number>> = {
  avatar_webp: 192,
  ismall_img: 480,
  static_webp: Number.POSITIVE_INFINITY,
}

/**
 * The routes are built once, when the module loads, so a picture added to the table needs no
 * change here.
 */
export const staticPictureRoutes: readonly Route[] = Object.entries(STATIC_PICTURES).map(
  ([path, draw]) => ({
    method: 'GET',
    pattern: `${STATIC_FOLDER}/${path}`,
    // The drawing is composed before the style is checked, but the costlier rendering starts only
    // after that check.
    handle: (request) => answerPicture(path, draw(), request),
  }),
)

async function answerPicture(
  path: string,
  picture: Drawing,
  { query }: ServiceRequest,
): Promise<ServiceAnswer> {
  // Browsers may keep a picture for a year (31536000 seconds) without asking again. New content
  // under an unchanged path would not reach them.
  const headers = {
    // The folder's name changes with its content.
    'Cache-Control': 'public, max-age=31536000, immutable',
    'Access-Control-Allow-Origin': '*',
  }
  // Returns before the style is read, so even an unknown style is accepted for an SVG.
  if (path.endsWith('.svg')) {
    return {
      headers: { ...headers, 'Content-Type': 'image/svg+xml' },
      body: svgDocument(picture, picture.elements),
    }
  }
  const style = query.get('x-oss-process')
  const widest = style ? STYLE_WIDTHS[style.replace(/^style\//, '')] : Number.POSITIVE_INFINITY
  // Catches the undefined result of an unknown name. The known widths are all above zero, so none
  // of them is refused by mistake.
  if (!widest) throw notFound('这个图片样式')
  // A picture of 1440 by 900 with ismall_img gets a scale of one third and becomes 480 by 300.
  const scale = Math.min(1, widest / picture.width)
  const size = {
    width: Math.round(picture.width * scale),
    height: Math.round(picture.height * scale),
  }
  // The content is scaled by the same factor as the canvas. Without the group, a reduced picture
  // would show only its upper left part.
  return {
    headers: { ...headers, 'Content-Type': 'image/png' },
    body: await renderSvg(
      size,
      `<g transform="scale(${scale})">${picture.elements}</g>`,
      picture.faces,
    ),
  }
}

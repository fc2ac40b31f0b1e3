/*
 * Turns the table of static images into GET routes and answers with SVG source or a rendered PNG.
 * The extension of the path picks between the two. An optional style in the query limits the width
 * of a PNG and has no effect on an SVG.
 */
import { notFound } from '../http/http-error'
import type { Route, ServiceRequest, ServiceResponse } from '../http/route'
import { renderSvg, svgDocument } from '../images/render-svg'
import type { Drawing } from './drawing'
import { STATIC_IMAGES } from './static-images'

const STATIC_FOLDER = '/static/v20260615-lossless'

/** The maximum width of each image style. Images are never upscaled. */
const STYLE_WIDTHS: Readonly<Record<string, number>> = {
  avatar_webp: 192,
  ismall_img: 480,
  static_webp: Number.POSITIVE_INFINITY,
}

export const staticImageRoutes: readonly Route[] = Object.entries(STATIC_IMAGES).map(
  ([path, draw]) => ({
    method: 'GET',
    pattern: `${STATIC_FOLDER}/${path}`,
    // The drawing is made per request, so registering the routes composes nothing.
    handle: (request) => imageResponse(path, draw(), request),
  }),
)

async function imageResponse(
  path: string,
  image: Drawing,
  { query }: ServiceRequest,
): Promise<ServiceResponse> {
  const headers = {
    // Caching forever is safe: the name of `STATIC_FOLDER` changes with its content.
    'Cache-Control': 'public, max-age=31536000, immutable',
    'Access-Control-Allow-Origin': '*',
  }
  if (path.endsWith('.svg')) {
    return {
      headers: { ...headers, 'Content-Type': 'image/svg+xml' },
      body: svgDocument(image, image.elements),
    }
  }
  // A value of "style/avatar_webp" is looked up as avatar_webp and gives 192; the prefix may be
  // left out.
  const style = query.get('x-oss-process')
  // A missing or empty parameter means no limit. An unknown style gives undefined and is refused
  // on the next line.
  const widest = style ? STYLE_WIDTHS[style.replace(/^style\//, '')] : Number.POSITIVE_INFINITY
  if (!widest) throw notFound('这个图片样式')
  // An avatar 384 wide is halved by avatar_webp. With ismall_img the ratio would be 1.25, so the
  // minimum holds it at 1, as it does for an infinite limit.
  const scale = Math.min(1, widest / image.width)
  // Pixel counts have to be whole: 1082 by 1066 limited to 480 gives a height of 472.9, rounded to
  // 473.
  const size = {
    width: Math.round(image.width * scale),
    height: Math.round(image.height * scale),
  }
  // The type describes the bytes and not the path, so paths ending in .jpg or .webp are answered
  // as PNG too.
  return {
    headers: { ...headers, 'Content-Type': 'image/png' },
    body: await renderSvg(
      size,
      `<g transform="scale(${scale})">${image.elements}</g>`,
      image.faces,
    ),
  }
}

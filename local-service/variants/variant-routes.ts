/*
 * Serves a variant's image for display, optionally at a smaller width, and as a named download.
 * Both handlers first pass through the same ownership and age check, then ask the injected reader
 * for the bytes.
 */
import { HttpError, notFound } from '../http/http-error'
import type { Route, ServiceRequest } from '../http/route'
import type { ServiceContext } from '../records/service-context'
import { readServiceTime } from '../records/service-time'
import type { ReadVariantImage, VariantImage } from './variant-image'

const RETENTION_MS = 30 * 24 * 60 * 60_000

export function variantRoutes(context: ServiceContext, readImage: ReadVariantImage): Route[] {
  return [
    {
      method: 'GET',
      pattern: '/api/variants/:id/image',
      async handle(request) {
        const image = unexpiredImage(context, request)
        // A missing, zero or non-numeric width becomes undefined, which means full size.
        const width = Number(request.query.get('width')) || undefined
        return { headers: PNG_HEADERS, body: await readImage(image, width) }
      },
    },
    {
      method: 'GET',
      pattern: '/api/variants/:id/download',
      async handle(request) {
        const image = unexpiredImage(context, request)
        // The header carries two names: the plain id for clients that ignore filename*, and the
        // title percent-encoded as UTF-8, so 海报 becomes %E6%B5%B7%E6%8A%A5.png.
        const name = encodeURIComponent(`${image.title}.png`)
        return {
          headers: {
            ...PNG_HEADERS,
            'Content-Disposition': `attachment; filename="${image.id}.png"; filename*=UTF-8''${name}`,
          },
          body: await readImage(image),
        }
      },
    },
  ]
}

const PNG_HEADERS = { 'Content-Type': 'image/png', 'Cache-Control': 'private, max-age=86400' }

function unexpiredImage(
  { records, now }: ServiceContext,
  { params, userId }: ServiceRequest,
): VariantImage {
  const image = records.images.get(params.id!)
  // Answers not found for another user's image as well, so the reply does not reveal that the id
  // exists.
  if (image?.ownerId !== userId) throw notFound('这张图片')
  const variant = records.projects
    .get(image.projectId)
    ?.project.variants.find(({ id }) => id === image.id)
  // Age counts from the variant's creation time in its project. An image exactly 30 days old is
  // still served.
  if (variant && now().getTime() - readServiceTime(variant.created_at) > RETENTION_MS) {
    throw new HttpError(404, 'IMAGE_EXPIRED', '图片超过 30 天，已失效。')
  }
  return image
}

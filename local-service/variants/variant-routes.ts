import { notFound, Refusal } from '../http/refusal'
import type { Route, ServiceRequest } from '../http/route'
import type { ServiceContext } from '../records/service-context'
import { readServiceTime } from '../records/service-time'
import type { ReadVariantPicture, VariantPicture } from './variant-picture'

const KEPT_FOR_MS = 30 * 24 * 60 * 60_000

export function variantRoutes(context: ServiceContext, readPicture: ReadVariantPicture): Route[] {
  return [
    {
      method: 'GET',
      pattern: '/api/variants/:id/image',
      async handle(request) {
        const picture = keptPicture(context, request)
        const width = Number(request.query.get('width')) || undefined
        return { headers: PNG_HEADERS, body: await readPicture(picture, width) }
      },
    },
    {
      method: 'GET',
      pattern: '/api/variants/:id/download',
      async handle(request) {
        const picture = keptPicture(context, request)
        const name = encodeURIComponent(`${picture.title}.png`)
        return {
          headers: {
            ...PNG_HEADERS,
            'Content-Disposition': `attachment; filename="${picture.id}.png"; filename*=UTF-8''${name}`,
          },
          body: await readPicture(picture),
        }
      },
    },
  ]
}

const PNG_HEADERS = { 'Content-Type': 'image/png', 'Cache-Control': 'private, max-age=86400' }

function keptPicture(
  { records, now }: ServiceContext,
  { params, userId }: ServiceRequest,
): VariantPicture {
  const picture = records.pictures.get(params.id!)
  if (picture?.ownerId !== userId) throw notFound('这张图片')
  const variant = records.projects
    .get(picture.projectId)
    ?.project.variants.find(({ id }) => id === picture.id)
  if (variant && now().getTime() - readServiceTime(variant.created_at) > KEPT_FOR_MS) {
    throw new Refusal(404, 'IMAGE_EXPIRED', '图片超过 30 天，已失效。')
  }
  return picture
}

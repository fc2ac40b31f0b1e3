/*
 * Renders the footer to static markup and checks that an unsettled image disables both layer
 * editing and revising, while a settled one disables neither.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { DeliveredImage } from '../delivery/delivered-image'
import { ArtworkFooter } from './artwork-footer'

test.each([
  ['settled', 0],
  ['unsettled', 2],
])('of a %s image, %i actions are disabled', (settlement_status, count) => {
  const image = { id: 'v1', settlement_status, direction_image_index: 1 } as DeliveredImage
  const noop = () => {}
  const markup = renderToStaticMarkup(
    <ArtworkFooter
      image={image}
      size={undefined}
      resolutionTier="2K"
      reviseDisabled={false}
      onRevise={noop}
      onLayerEdit={noop}
    />,
  )
  // React writes the attribute with an empty value. A search without matches gives null, hence the
  // empty array.
  expect(markup.match(/ disabled=""/g) ?? []).toHaveLength(count)
})

/*
 * Renders the previews to static markup and checks whether an image element appears. A HEIC photo
 * needs a thumbnail in a displayable format, while a PNG works without one. The file name must
 * appear either way, as alternative text or in the file row.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { MessageAssetPreviews } from './message-asset-previews'

test.each([
  { name: 'IMG_0001.HEIC', thumbnail: '/photo', isShown: false },
  { name: 'IMG_0001.HEIC', thumbnail: '/photo.jpg', isShown: true },
  { name: '礼盒.png', thumbnail: undefined, isShown: true },
])('whether $name with the thumbnail $thumbnail is shown: $isShown', (photo) => {
  const asset = {
    id: 'photo',
    mime_type: photo.name === '礼盒.png' ? 'image/png' : 'application/octet-stream',
    file_name: photo.name,
    url: '/photo',
    thumbnail_url: photo.thumbnail,
  }
  const markup = renderToStaticMarkup(
    <MessageAssetPreviews assets={[asset]} apiBaseUrl="https://api.example" />,
  )
  expect(markup.includes('<img')).toBe(photo.isShown)
  expect(markup).toContain(photo.name)
})

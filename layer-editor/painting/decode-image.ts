/** `createImageBitmap`, with a message for the user in place of the browser's English one. */
export function decodeImage(image: Blob): Promise<ImageBitmap> {
  return createImageBitmap(image).catch((cause) => {
    throw new Error('无法读取图片，文件可能已损坏。请刷新重试或换一张图片。', { cause })
  })
}

/** An image file in a multipart request. */
export interface ImageFile {
  bytes: Buffer<ArrayBuffer>
  mimeType: string
  fileName: string
}

/**
 * Builds the form with its non-empty fields before the images, since some services depend on the
 * order.
 */
export function imageForm(texts: Record<string, string>, images: readonly ImageFile[]): FormData {
  const form = new FormData()
  for (const [name, text] of Object.entries(texts)) if (text) form.append(name, text)
  for (const { bytes, mimeType, fileName } of images) {
    form.append('image', new Blob([bytes], { type: mimeType }), fileName)
  }
  return form
}

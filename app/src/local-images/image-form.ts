/** A picture as a part of a multipart request. */
export interface ImageFile {
  bytes: Buffer<ArrayBuffer>
  mimeType: string
  fileName: string
}

/** Services read the parts in order: first the texts, empty ones left out, then the pictures. */
export function imageForm(texts: Record<string, string>, images: readonly ImageFile[]): FormData {
  const form = new FormData()
  for (const [name, text] of Object.entries(texts)) if (text) form.append(name, text)
  for (const { bytes, mimeType, fileName } of images) {
    form.append('image', new Blob([bytes], { type: mimeType }), fileName)
  }
  return form
}

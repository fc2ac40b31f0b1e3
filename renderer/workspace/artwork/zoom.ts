export interface Size {
  readonly width: number
  readonly height: number
}

const LEAST = 0.01
const LARGEST = 4

export function clampZoom(zoom: number): number {
  return Math.min(LARGEST, Math.max(LEAST, zoom))
}

/** Shows the whole image, never larger than it is. */
export function fitZoom(image: Size | undefined, available: Size): number {
  if (!image) return 1
  return Math.min(1, available.width / image.width, available.height / image.height)
}

/** Whether a part of the image lies outside. */
export function exceeds(image: Size, zoom: number, available: Size): boolean {
  return image.width * zoom > available.width + 1 || image.height * zoom > available.height + 1
}

export function zoomLabel(zoom: number): string {
  return `${Math.round(zoom * 1000) / 10}%`
}

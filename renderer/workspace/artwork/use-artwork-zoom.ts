/*
 * Derives one zoom factor for an image pane from three pieces of state: the loaded image's size,
 * the pane's size and the user's own zoom. The two sizes come in through callbacks and give the
 * fitted factor, which applies until a zoom action stores a user factor. The loaded size and the
 * user factor carry the URL they belong to, so neither applies to another image.
 */
import { useState } from 'react'
import { clamp } from '../../ui/clamp'
import type { Size } from '../annotations/spaces'

const UNMEASURED_SIZE: Size = { width: 1, height: 1 }
const ZOOM_STEP = 0.2
const MIN_ZOOM = 0.01
const MAX_ZOOM = 4

export interface ArtworkZoom {
  /** The image's natural size, once it has loaded. */
  readonly image: Size | undefined
  readonly available: Size
  readonly factor: number
  readonly label: string
  readonly canPan: boolean
  zoomIn(): void
  zoomOut(): void
  multiply(by: number): void
  fit(): void
  imageLoaded(size: Size): void
  resized(available: Size): void
}

/** The pane's zoom: fitted until the user zooms, and reset for each image. */
export function useArtworkZoom(url: string): ArtworkZoom {
  const [loaded, setLoaded] = useState<{ url: string; size: Size }>()
  const [userZoom, setUserZoom] = useState<{ url: string; factor: number }>()
  const [available, setAvailable] = useState(UNMEASURED_SIZE)
  // Setting state while rendering makes React render again at once. Without this, returning to an
  // earlier image would revive its old zoom.
  if (userZoom && userZoom.url !== url) setUserZoom(undefined)
  const image = loaded?.url === url ? loaded.size : undefined
  const fittedZoom = fitZoom(image, available)
  const factor = userZoom?.url === url ? userZoom.factor : fittedZoom

  function change(next: (factor: number) => number) {
    // The updater form lets calls in one batch add up: from a fitted 0.5, two zoom-ins give 0.7,
    // then 0.9. Only this path is clamped; the fitted factor may fall below `MIN_ZOOM`.
    setUserZoom((previous) => {
      const current = previous?.url === url ? previous.factor : fittedZoom
      return { url, factor: clamp(next(current), MIN_ZOOM, MAX_ZOOM) }
    })
  }
  return {
    image,
    available,
    factor,
    label: image ? zoomLabel(factor) : '—',
    canPan: image !== undefined && overflows(image, factor, available),
    zoomIn: () => change((current) => current + ZOOM_STEP),
    zoomOut: () => change((current) => current - ZOOM_STEP),
    multiply: (by) => change((current) => current * by),
    fit: () => setUserZoom(undefined),
    imageLoaded: (size) => setLoaded({ url, size }),
    // Keeping the previous object for an equal size spares a render.
    resized: (size) =>
      setAvailable((previous) =>
        previous.width === size.width && previous.height === size.height ? previous : size,
      ),
  }
}

/** Fits the whole image without enlarging it. */
function fitZoom(image: Size | undefined, available: Size): number {
  if (!image) return 1
  return Math.min(1, available.width / image.width, available.height / image.height)
}

/** Whether the zoomed image overflows the available area. */
function overflows(image: Size, zoom: number, available: Size): boolean {
  // The spare pixel absorbs rounding: 1000.6 px in a 1000 px pane doesn't count as overflow.
  return image.width * zoom > available.width + 1 || image.height * zoom > available.height + 1
}

function zoomLabel(zoom: number): string {
  return `${Math.round(zoom * 1000) / 10}%`
}

import { useState } from 'react'
import { clampZoom, exceeds, fitZoom, type Size, zoomLabel } from './zoom'

const NOTHING: Size = { width: 1, height: 1 }
const STEP = 0.2

export interface ArtworkZoom {
  /** Of the image in its own pixels, once it has loaded. */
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

/** How large the pane shows an image: as a whole, until the user zooms. Every image starts anew. */
export function useArtworkZoom(url: string): ArtworkZoom {
  const [loaded, setLoaded] = useState<{ url: string; size: Size }>()
  const [chosen, setChosen] = useState<{ url: string; factor: number }>()
  const [available, setAvailable] = useState(NOTHING)
  if (chosen && chosen.url !== url) setChosen(undefined)
  const image = loaded?.url === url ? loaded.size : undefined
  const fitting = fitZoom(image, available)
  const factor = chosen?.url === url ? chosen.factor : fitting

  function change(next: (factor: number) => number) {
    setChosen((before) => {
      const current = before?.url === url ? before.factor : fitting
      return { url, factor: clampZoom(next(current)) }
    })
  }
  return {
    image,
    available,
    factor,
    label: image ? zoomLabel(factor) : '—',
    canPan: image !== undefined && exceeds(image, factor, available),
    zoomIn: () => change((current) => current + STEP),
    zoomOut: () => change((current) => current - STEP),
    multiply: (by) => change((current) => current * by),
    fit: () => setChosen(undefined),
    imageLoaded: (size) => setLoaded({ url, size }),
    resized: (size) =>
      setAvailable((before) =>
        before.width === size.width && before.height === size.height ? before : size,
      ),
  }
}

/*
 * Shows the selected image at the current zoom inside a scrolling element, or an error with a
 * reload button. Information flows both ways through the zoom object: the stage reports the
 * image's natural size and the visible area, and gets back the factor from which it sizes the
 * image. The hooks share the scroller's ref, so that element must stay mounted even while the
 * error is shown.
 */
import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { staticImageUrl } from '../../images/image-url'
import { useImageFailure } from '../../images/use-image-failure'
import { Button } from '../../ui/button'
import { PageError } from '../../ui/feedback/page-state'
import { useWheel } from '../../ui/use-wheel'
import type { DeliveredImage } from '../delivery/delivered-image'
import type { ArtworkZoom } from './use-artwork-zoom'
import { usePan } from './use-pan'

/**
 * Zooming out divides by the same factor, so one step each way returns to the start.
 */
const WHEEL_FACTOR = 1.1

interface ArtworkStageProps {
  image: DeliveredImage
  zoom: ArtworkZoom
  onPreview: () => void
  onUnavailable: (url: string) => () => void
}

/** The zoomed image in a scroll area; it can be panned when it overflows. */
export function ArtworkStage({ image, zoom, onPreview, onUnavailable }: ArtworkStageProps) {
  const { image_url: url, version_index: version } = image
  const scroller = useRef<HTMLDivElement>(null)
  const src = staticImageUrl(url)
  // Failures are tracked for the derived address, but reported with the image's original one.
  const { failed, onError, reload } = useImageFailure(src, () => onUnavailable(url))
  const pan = usePan(scroller, zoom.canPan)
  useAvailableArea(scroller, zoom)
  useWheelZoom(scroller, zoom)
  const rememberCenter = useKeepCentered(scroller, zoom.factor)

  // Undefined until the natural size is known; the button then has no fixed size and carries the
  // loading class.
  const size = zoom.image && {
    width: zoom.image.width * zoom.factor,
    height: zoom.image.height * zoom.factor,
  }
  return (
    <div ref={scroller} className="artwork-stage" onScroll={rememberCenter}>
      {failed || !src ? (
        <PageError text="作品暂时无法加载。">
          <Button onClick={reload}>重新加载</Button>
        </PageError>
      ) : (
        <button
          type="button"
          className={`artwork-image ${size ? '' : 'is-loading'} ${zoom.canPan ? 'can-pan' : ''} ${pan.panning ? 'is-panning' : ''}`}
          aria-label={`预览作品 ${version}`}
          style={size}
          onClick={(event) => {
            // The click that ends a drag must not open the preview, so the pan hook is asked
            // first.
            if (!pan.swallowsClick(event.detail)) onPreview()
          }}
          {...pan.handlers}
        >
          <img
            // Without a key the previous image stays visible until this one has loaded.
            key={url}
            src={src}
            alt={`设计作品 · 版本 ${version}`}
            draggable={false}
            onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) => {
              // A size of zero is not reported, since nothing could be scaled from it.
              if (width > 0 && height > 0) zoom.imageLoaded({ width, height })
            }}
            onError={onError}
          />
        </button>
      )}
    </div>
  )
}

/** Keeps the same point centered while zooming. Returns the scroll handler. */
function useKeepCentered(scroller: RefObject<HTMLElement | null>, factor: number): () => void {
  // The centre of the view as fractions of the scrolled content, initially its middle. A ref is
  // enough, because scrolling needs no new render.
  const center = useRef({ x: 0.5, y: 0.5 })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a zoom change triggers the scroll
  useLayoutEffect(() => {
    // Runs after the image has its new size but before the paint, so no jump is seen. With centre
    // 0.5, content 2000 wide and a view of 800, the left offset is 1000 - 400 = 600.
    const { scrollWidth, scrollHeight, clientWidth, clientHeight } = scroller.current!
    scroller.current!.scrollTo({
      left: center.current.x * scrollWidth - clientWidth / 2,
      top: center.current.y * scrollHeight - clientHeight / 2,
      behavior: 'instant',
    })
  }, [scroller, factor])
  return () => {
    const { scrollLeft, scrollTop, clientWidth, clientHeight, scrollWidth, scrollHeight } =
      scroller.current!
    // The inverse of the calculation above: (600 + 400) / 2000 = 0.5.
    center.current = {
      x: (scrollLeft + clientWidth / 2) / scrollWidth,
      y: (scrollTop + clientHeight / 2) / scrollHeight,
    }
  }
}

function useAvailableArea(scroller: RefObject<HTMLElement | null>, zoom: ArtworkZoom) {
  // The observer calls the latest callback without being recreated on each render.
  const report = useEffectEvent(zoom.resized)
  useLayoutEffect(() => {
    const element = scroller.current!
    const observer = new ResizeObserver(([entry]) => {
      const { width, height } = entry!.contentRect
      // Synchronously, so that the first paint already has the layout for this size.
      flushSync(() => report({ width: Math.max(1, width), height: Math.max(1, height) }))
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [scroller])
}

function useWheelZoom(scroller: RefObject<HTMLElement | null>, zoom: ArtworkZoom) {
  useWheel(scroller, (event) => {
    // Without Ctrl the wheel scrolls the stage as usual. Browsers also report a trackpad pinch as
    // a wheel event with Ctrl.
    if (!event.ctrlKey) return
    // Comes before the next check, so that the page itself does not zoom while the image is
    // loading.
    event.preventDefault()
    if (!zoom.image || event.deltaY === 0) return
    zoom.multiply(event.deltaY < 0 ? WHEEL_FACTOR : 1 / WHEEL_FACTOR)
  })
}

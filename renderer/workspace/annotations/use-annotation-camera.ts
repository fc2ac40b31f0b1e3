/*
 * Holds the camera of the annotation editor and the ways to change it. Elements are measured at
 * the moment of each action, and the fit, reveal and zoom functions turn those measurements into a
 * new camera. A layout effect fits the view when the image is set and when the viewport resizes,
 * while the wheel zooms about the pointer.
 */
import { type RefObject, useEffectEvent, useLayoutEffect, useState } from 'react'
import { useWheel } from '../../ui/use-wheel'
import { type AnnotationCamera, zoomAbout } from './annotation-camera'
import { fitCameraBesideOverlays } from './fit-annotation-camera'
import type { ImageAnnotation } from './image-annotation'
import { revealNote } from './reveal-note'
import type { Size, ViewportPoint } from './spaces'

const WHEEL_ZOOM = 0.0012
const WHEEL_LINE_PIXELS = 16

/** The camera: fitted initially and after every resize, and otherwise controlled by the user. */
export function useAnnotationCamera({
  viewport,
  toolbar,
  image,
  annotations,
  locked,
}: {
  viewport: RefObject<HTMLElement | null>
  toolbar: RefObject<HTMLElement | null>
  image: Size | undefined
  annotations: readonly ImageAnnotation[]
  locked: boolean
}) {
  const [camera, setCamera] = useState<AnnotationCamera>({ x: 0, y: 0, scale: 1 })

  function fit() {
    const area = viewport.current?.getBoundingClientRect()
    // A hidden viewport measures zero, and no scale could be fitted to it.
    if (!image || !area?.width || !area.height) return
    const insets = toolbarInsets(area, toolbar.current?.getBoundingClientRect())
    setCamera(fitCameraBesideOverlays(area, insets, image, annotations))
  }

  function showNote(annotation: ImageAnnotation) {
    const area = viewport.current?.getBoundingClientRect()
    if (!image || !area) return
    const insets = toolbarInsets(area, toolbar.current?.getBoundingClientRect())
    // The updater form builds on the latest camera, even when several changes come before the next
    // render.
    setCamera((current) => revealNote(current, area, insets, image, annotation))
  }

  function zoomTo(scale: number) {
    const area = viewport.current?.getBoundingClientRect()
    if (!area) return
    setCamera((current) => zoomAbout(current, scale, { x: area.width / 2, y: area.height / 2 }))
  }

  // Lets the observer read the current annotations without depending on them, so adding an arrow
  // does not refit the view.
  const refit = useEffectEvent(fit)
  useLayoutEffect(() => {
    if (!image || !viewport.current) return
    refit()
    const observer = new ResizeObserver(() => refit())
    observer.observe(viewport.current)
    return () => observer.disconnect()
  }, [image, viewport])

  useWheel(viewport, (event) => {
    const area = viewport.current?.getBoundingClientRect()
    // Over a note or button the wheel keeps its normal effect, such as scrolling a long note.
    if (!area || !image || locked || isControl(event.target)) return
    event.preventDefault()
    // The delta mode is 0 for pixels, 1 for lines and 2 for pages; a page counts as the viewport's
    // height.
    const unit = [1, WHEEL_LINE_PIXELS, area.height][event.deltaMode] ?? 1
    // The exponential makes equal steps in and out cancel. A delta of -100 pixels gives exp(0.12),
    // about 1.13.
    const factor = Math.exp(-event.deltaY * unit * WHEEL_ZOOM)
    setCamera((current) => zoomAbout(current, current.scale * factor, pointIn(area, event)))
  })

  return { camera, setCamera, fit, zoomTo, showNote }
}

export function pointIn(
  area: DOMRect,
  event: { readonly clientX: number; readonly clientY: number },
): ViewportPoint {
  return { x: event.clientX - area.left, y: event.clientY - area.top }
}

/** Whether the event target is a note or button on top of the image. */
export function isControl(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('textarea, button') !== null
}

/** The toolbar is on the left, or along the top in a narrow editor. */
function toolbarInsets(area: DOMRect, bar: DOMRect | undefined) {
  if (!bar) return { left: 0, top: 0 }
  // A bar wider than it is high counts as lying along the top. With the area's left at 100 and an
  // upright bar's right at 160, the left inset is 60.
  return bar.width > bar.height
    ? { left: 0, top: Math.max(0, bar.bottom - area.top) }
    : { left: Math.max(0, bar.right - area.left), top: 0 }
}

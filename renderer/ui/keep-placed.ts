/**
 * Places a fixed element now and again with everything that can move it: a new size of the given
 * elements, the window, or a scroll anywhere. Gives the way to stop.
 */
export function keepPlaced(place: () => void, ...elements: Element[]): () => void {
  place()
  const sizes = new ResizeObserver(place)
  for (const element of elements) sizes.observe(element)
  window.addEventListener('resize', place)
  window.addEventListener('scroll', place, true)
  return () => {
    sizes.disconnect()
    window.removeEventListener('resize', place)
    window.removeEventListener('scroll', place, true)
  }
}

/*
 * Shows every version as a thumbnail button in a horizontal strip and reports the one clicked. The
 * parent holds the selection; when it changes, an effect scrolls the matching button into view.
 * The wheel handler turns vertical wheel movement into horizontal scrolling.
 */
import { Check } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { thumbnailImageUrl } from '../../images/image-url'
import { Icon } from '../../ui/icon'
import { onSingleClick } from '../../ui/on-single-click'
import { useWheel } from '../../ui/use-wheel'
import { type DeliveredImage, variantKindLabel } from '../delivery/delivered-image'
import { UnavailableImage } from '../delivery/unavailable-image'

interface ArtworkVersionsProps {
  images: readonly DeliveredImage[]
  selectedId: string
  onSelect: (image: DeliveredImage) => void
}

export function ArtworkVersions({ images, selectedId, onSelect }: ArtworkVersionsProps) {
  const strip = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new selection may be out of view
  useEffect(() => {
    const element = strip.current!
    // The observer fires once immediately and again whenever the pane is resized.
    const observer = new ResizeObserver(() => {
      // Finds the button by its accessibility state, so that attribute must stay on the buttons
      // below. It is looked up on each call, and nothing scrolls if no image has the selected id.
      const selectedButton = element.querySelector('[aria-pressed="true"]')
      // Moves only as far as needed, and not at all if the button is already in view.
      selectedButton?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [selectedId])
  // A mouse wheel scrolls only vertically.
  useWheel(strip, (event) => {
    // Zooming with Ctrl and wheels or trackpads that already move sideways keep the browser's own
    // behaviour.
    if (event.ctrlKey || event.deltaX !== 0) return
    event.preventDefault()
    strip.current!.scrollBy({ left: event.deltaY, behavior: 'instant' })
  })
  return (
    <section ref={strip} className="artwork-versions" aria-label="作品版本">
      {images.map((image) => {
        // These two numbers label the button for the user; selection and the key go by the id.
        const { direction_image_index: number, version_index: version } = image
        const selected = image.id === selectedId
        return (
          <button
            key={image.id}
            type="button"
            aria-label={`查看图 ${number} 版本 ${version}`}
            aria-pressed={selected}
            // The second click of a double click may be meant for a button that was here before.
            onClick={onSingleClick(() => onSelect(image))}
          >
            <UnavailableImage
              src={thumbnailImageUrl(image.thumbnail_url || image.image_url)}
              alt="作品缩略图"
              compact
            />
            <span>
              <strong>
                图 {number}
                {selected && <Icon of={Check} size="chevron" />}
              </strong>
              <small>
                V{version} · {variantKindLabel(image)}
              </small>
            </span>
          </button>
        )
      })}
    </section>
  )
}

/*
 * Shows one delivery as a card: a header with the image count, a list that folds when long, and a
 * note on how the images are kept. The card sorts and titles the images and passes its own props
 * down to each row, which works out from them whether its image is selected or can be opened.
 * Whether the list is expanded is the only state held here; previews and failed images are
 * reported to the caller through callbacks.
 */
import { ZoomIn } from 'lucide-react'
import { useState } from 'react'
import type { DesignDirection } from '../../api/records/design-direction'
import { thumbnailImageUrl } from '../../images/image-url'
import { Button } from '../../ui/button'
import { IconButton } from '../../ui/icon-button'
import { planNumber } from '../directions/prompt-key'
import './agent-delivery-card.css'
import { type DeliveredImage, variantKindLabel } from './delivered-image'
import type { DeliveryGroup } from './image-group'
import { UnavailableImage } from './unavailable-image'

/**
 * With 8 images the button offers the other 2; with 6 or fewer there is no button.
 */
const COLLAPSED_IMAGE_COUNT = 6

interface AgentDeliveryCardProps {
  group: DeliveryGroup
  directions: readonly DesignDirection[]
  /** The image shown in the artwork pane. */
  selectedId: string | undefined
  unavailableUrls: readonly string[]
  onPreview: (image: DeliveredImage) => void
  /**
   * Called with the image's URL, it returns a function, which the row hands back to
   * UnavailableImage as its handler's result.
   */
  onUnavailable: (url: string) => () => void
}

/** The images of one delivery, one row each. */
export function AgentDeliveryCard(props: AgentDeliveryCardProps) {
  const { group, directions } = props
  const [expanded, setExpanded] = useState(false)
  // `toSorted` copies, so the array in the group is left as it was. Images with the same number
  // keep their order in the group.
  const images = group.images.toSorted((a, b) => a.direction_image_index - b.direction_image_index)
  const hiddenCount = images.length - COLLAPSED_IMAGE_COUNT
  return (
    <section aria-label={group.context ?? '作品交付'}>
      <header className="delivery-header">
        <h3>作品交付 · {images.length} 张</h3>
        {group.context && <p>{group.context}</p>}
      </header>
      <ul className="delivery-rows">
        {(expanded ? images : images.slice(0, COLLAPSED_IMAGE_COUNT)).map((image) => (
          <DeliveryRow
            key={image.id}
            {...props}
            image={image}
            title={imageTitle(image, directions)}
            isOnlyImage={images.length === 1}
          />
        ))}
      </ul>
      {hiddenCount > 0 && (
        <Button variant="plain" onClick={() => setExpanded(!expanded)}>
          {expanded ? '收起部分作品' : `展开其余 ${hiddenCount} 张作品`}
        </Button>
      )}
      <footer>
        {group.local ? '图片保存在本机，可在作品区下载或打开目录' : '临时保存 30 天，请及时下载'}
      </footer>
    </section>
  )
}

function DeliveryRow(
  props: AgentDeliveryCardProps & { image: DeliveredImage; title: string; isOnlyImage: boolean },
) {
  const { group, image, title, unavailableUrls, onPreview, onUnavailable } = props
  const { image_url: url, version_index: version } = image
  // The list is searched for the full image's URL, not the thumbnail's, so the row must report
  // that same URL in `onUnavailable`.
  const disabled = !url || unavailableUrls.includes(url)
  // Any status but `settled` reads as pending, including the `unsettled` that a service image
  // without a status gets.
  const state = image.settlement_status === 'settled' ? '已交付' : '待结算'
  // Shortens only the label of a first generation; the other labels don't contain this text and
  // pass through unchanged.
  const kind = variantKindLabel(image).replace('初次生成', '初版')
  const number = image.direction_image_index
  const viewLabel = `查看候选图 ${number}${group.context ? ` 版本 ${version}` : ''}`
  const preview = () => onPreview(image)
  return (
    <li data-selected={image.id === props.selectedId}>
      <button
        type="button"
        className="delivery-thumbnail"
        aria-label={`预览${title} · V${version}`}
        disabled={disabled}
        onClick={preview}
      >
        <UnavailableImage
          src={thumbnailImageUrl(image.thumbnail_url || url)}
          alt={title}
          createdAt={image.created_at}
          onUnavailable={() => onUnavailable(url)}
        />
      </button>
      <div>
        <h4>{title}</h4>
        <p>
          {state} · {kind} · V{version}
        </p>
      </div>
      {props.isOnlyImage ? (
        <Button variant="plain" aria-label={viewLabel} disabled={disabled} onClick={preview}>
          查看作品 →
        </Button>
      ) : (
        <IconButton icon={ZoomIn} label={viewLabel} disabled={disabled} onClick={preview} />
      )}
    </li>
  )
}

function imageTitle(image: DeliveredImage, directions: readonly DesignDirection[]): string {
  const number = image.direction_image_index
  // A local image carries no `direction_id`, so it finds no plans and gets the numbered title.
  const plans = directions.find(({ id }) => id === image.direction_id)?.image_plans ?? []
  // Plans are matched by what planNumber returns, not by array position; the position, counted
  // from 1, is only handed to it.
  const plan = plans.find((candidate, index) => planNumber(candidate, index + 1) === number)
  // `||` rather than `??`, so that a title of spaces, empty after trimming, also falls back to the
  // number, as in `图 3`.
  return plan?.title?.trim() || `图 ${number}`
}

import { type ReactNode, useState } from 'react'
import type { DeliveredImage } from '../delivery/delivered-image'
import './agent-artwork.css'
import { type ArtworkActions, ArtworkFoot } from './artwork-foot'
import { ArtworkHeader } from './artwork-header'
import { ArtworkStage } from './artwork-stage'
import { ArtworkVersions } from './artwork-versions'
import { useArtworkZoom } from './use-artwork-zoom'

/** Under this width the downloads are icons. */
const NARROW_PX = 460
const SIDE_GAPS_PX = 52

interface AgentArtworkProps extends ArtworkActions {
  images: readonly DeliveredImage[]
  selected: DeliveredImage
  onSelect: (image: DeliveredImage) => void
  onPreview: () => void
  onDownload: () => void
  onDownloadAll: () => void
  downloadingAll: boolean
  headerLeading?: ReactNode
  headerAction?: ReactNode
  /** The pane has the window for itself. */
  maximized: boolean
  onToggleMaximize: () => void
  resolutionTier: string
  onUnavailable: (url: string) => void
}

/** The project's images, one of them large, with everything that can be done with it. */
export function AgentArtwork(props: AgentArtworkProps) {
  const { images, selected, maximized } = props
  const zoom = useArtworkZoom(selected.image_url)
  const [everMaximized, setEverMaximized] = useState(maximized)
  if (maximized && !everMaximized) setEverMaximized(true)
  return (
    <section
      id="agent-artwork-preview"
      className="agent-artwork"
      aria-label="作品预览"
      // Names the movement to play; there is none before the first change.
      data-moved={maximized ? 'out' : everMaximized ? 'back' : undefined}
    >
      <ArtworkHeader
        leading={props.headerLeading}
        count={images.length}
        zoom={zoom}
        onDownload={selected.settlement_status === 'settled' ? props.onDownload : undefined}
        onDownloadAll={props.onDownloadAll}
        downloadingAll={props.downloadingAll}
        maximized={maximized}
        onToggleMaximize={props.onToggleMaximize}
        action={props.headerAction}
        narrow={zoom.available.width + SIDE_GAPS_PX < NARROW_PX}
      />
      <ArtworkStage
        image={selected}
        zoom={zoom}
        onPreview={props.onPreview}
        onUnavailable={props.onUnavailable}
      />
      <footer>
        <ArtworkFoot {...props} image={selected} size={zoom.image} />
        <ArtworkVersions
          images={images}
          selectedId={selected.id}
          onSelect={(image) => {
            zoom.fit()
            props.onSelect(image)
          }}
        />
        <p className="artwork-retention">
          {selected.local ? '仅保存在本机' : '临时保存 30 天，请及时下载'}
        </p>
      </footer>
    </section>
  )
}

/*
 * Lays out the artwork pane and connects its parts through one shared zoom state. The stage
 * reports the image's size and the available area to that state; the header shows and changes the
 * zoom, and the footer reads the image size from it. Selection, maximizing and downloads belong to
 * the parent and arrive as props.
 */
import { type ReactNode, useState } from 'react'
import type { DeliveredImage } from '../delivery/delivered-image'
import './agent-artwork.css'
import { type ArtworkActions, ArtworkFooter } from './artwork-footer'
import { ArtworkHeader } from './artwork-header'
import { ArtworkStage } from './artwork-stage'
import { ArtworkVersions } from './artwork-versions'
import { useArtworkZoom } from './use-artwork-zoom'

/** Below this width the download buttons show only icons. */
const NARROW_PX = 460
/**
 * Added to the stage's available width to get the width compared with NARROW_PX, so the header
 * turns narrow when the stage has less than 460 - 52 = 408 pixels.
 */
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
  /** The pane fills the window. */
  maximized: boolean
  onToggleMaximize: () => void
  resolutionTier: string
  onUnavailable: (url: string) => () => void
}

/** The artwork pane: the selected image, its actions and the strip of all versions. */
export function AgentArtwork(props: AgentArtworkProps) {
  const { images, selected, maximized } = props
  const zoom = useArtworkZoom(selected.image_url)
  const [everMaximized, setEverMaximized] = useState(maximized)
  // Setting state during render makes React render again before it goes on to the children. The
  // flag is never reset, which tells a pane that was restored from one that was never maximized;
  // the condition prevents an endless loop.
  if (maximized && !everMaximized) setEverMaximized(true)
  return (
    <section
      id="agent-artwork-preview"
      className="agent-artwork"
      aria-label="作品预览"
      // Selects the animation; none plays on the first render.
      data-transition={maximized ? 'maximize' : everMaximized ? 'restore' : undefined}
    >
      <ArtworkHeader
        leading={props.headerLeading}
        count={images.length}
        zoom={zoom}
        onDownload={selected.settlement_status === 'settled' ? props.onDownload : undefined}
        onDownloadAll={props.onDownloadAll}
        hasDownloads={images.some((image) => image.settlement_status === 'settled')}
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
        <ArtworkFooter {...props} image={selected} size={zoom.image} />
        <ArtworkVersions
          images={images}
          selectedId={selected.id}
          onSelect={(image) => {
            // Comes before the switch, so that the chosen version does not start at the zoom left
            // by the previous one. Clicking the version already selected resets the zoom too.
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

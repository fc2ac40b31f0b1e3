/*
 * Renders the pane's title bar: image count, zoom controls, downloads and the maximize button. It
 * keeps no state; the zoom object and the parent's callbacks do the work. The narrow flag swaps
 * the download buttons for icons whose labels carry the same text.
 */
import { Download, FolderDown, Image, Maximize2, Minimize2, ZoomIn, ZoomOut } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '../../ui/button'
import { Icon } from '../../ui/icon'
import { IconButton } from '../../ui/icon-button'
import { onSingleClick } from '../../ui/on-single-click'
import type { ArtworkZoom } from './use-artwork-zoom'

interface ArtworkHeaderProps {
  leading: ReactNode
  count: number
  zoom: ArtworkZoom
  /** Omitted while the image is unsettled. */
  onDownload?: () => void
  /**
   * Stays visible without any settled image, but is then disabled, whereas the single download
   * button disappears.
   */
  onDownloadAll: () => void
  /** Whether any image can be downloaded. */
  hasDownloads: boolean
  /**
   * True while the images are being saved. The wide button is then disabled, and the narrow one is
   * marked busy; both change their text.
   */
  downloadingAll: boolean
  maximized: boolean
  onToggleMaximize: () => void
  action: ReactNode
  /** Shows the download buttons as icons. */
  narrow: boolean
}

export function ArtworkHeader(props: ArtworkHeaderProps) {
  const { zoom, narrow, hasDownloads, downloadingAll, maximized } = props
  // A double click would open two save dialogs.
  const onDownload = props.onDownload && onSingleClick(props.onDownload)
  // The zoom has no image size until the image has loaded, so zooming in and out is disabled. The
  // button between them, which fits the image, stays enabled.
  const isLoading = !zoom.image
  return (
    <header>
      {props.leading}
      <Icon of={Image} />
      <h2>作品</h2>
      <span className="artwork-count">{props.count} 张</span>
      <div className="artwork-zoom">
        <IconButton icon={ZoomOut} label="缩小作品" disabled={isLoading} onClick={zoom.zoomOut} />
        <button type="button" aria-label="适应作品" onClick={zoom.fit}>
          {zoom.label}
        </button>
        <IconButton icon={ZoomIn} label="放大作品" disabled={isLoading} onClick={zoom.zoomIn} />
      </div>
      {onDownload &&
        (narrow ? (
          <IconButton icon={Download} label="下载" onClick={onDownload} />
        ) : (
          <Button variant="plain" icon={Download} onClick={onDownload}>
            下载
          </Button>
        ))}
      {narrow ? (
        <IconButton
          icon={FolderDown}
          label={downloadingAll ? '保存中…' : '下载全部'}
          busy={downloadingAll}
          disabled={!hasDownloads}
          onClick={props.onDownloadAll}
        />
      ) : (
        <Button
          variant="plain"
          disabled={downloadingAll || !hasDownloads}
          onClick={props.onDownloadAll}
        >
          {downloadingAll ? '保存中…' : '下载全部'}
        </Button>
      )}
      <IconButton
        icon={maximized ? Minimize2 : Maximize2}
        iconSize="small"
        label={maximized ? '恢复预览区域' : '最大化预览区域'}
        onClick={props.onToggleMaximize}
      />
      {props.action}
    </header>
  )
}

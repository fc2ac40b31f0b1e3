import { X } from 'lucide-react'
import { useEffect, useEffectEvent, useRef } from 'react'
import { createPortal } from 'react-dom'
import { desktopClient } from '../../shell/desktop-client/desktop-client'
import { staticImageUrl } from '../../shell/pictures/picture-url'
import { Icon } from '../../ui/icon'
import './image-preview.css'

/** One image over the whole window. */
export function ImagePreview({ url, onClose }: { url: string; onClose: () => void }) {
  const closeButton = useRef<HTMLButtonElement>(null)
  const close = useEffectEvent(onClose)

  useEffect(() => {
    const before = document.activeElement as HTMLElement | null
    closeButton.current?.focus()
    // The system's window buttons take the colour of the preview.
    void desktopClient.window.setPreviewOverlayActive(true)
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Escape') close()
      // The close button is all there is.
      if (event.key === 'Tab') event.preventDefault()
    }
    document.addEventListener('keydown', onKeyDown)
    return () => {
      document.removeEventListener('keydown', onKeyDown)
      void desktopClient.window.setPreviewOverlayActive(false)
      before?.focus()
    }
  }, [])

  return createPortal(
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape and the button close it too
    <div
      className="image-preview-overlay"
      role="dialog"
      aria-modal
      aria-label="候选图预览"
      onClick={(event) => {
        if (!(event.target instanceof HTMLImageElement)) onClose()
      }}
    >
      <button ref={closeButton} type="button" aria-label="关闭预览">
        <Icon of={X} />
      </button>
      <img src={staticImageUrl(url)} alt="作品预览" />
    </div>,
    document.body,
  )
}

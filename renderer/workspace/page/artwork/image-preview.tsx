/*
 * Shows an image in a modal and keeps the native window buttons in step while it is mounted. The
 * close button, a click on the backdrop and the modal's own dismissal all call `onClose`; the
 * parent must then unmount it.
 */
import { X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { desktopClient } from '../../../api/client/desktop-client'
import { staticImageUrl } from '../../../images/image-url'
import { Icon } from '../../../ui/icon'
import { Modal } from '../../../ui/overlays/modal'
import './image-preview.css'

/** Shows one image across the whole window. */
export function ImagePreview({ url, onClose }: { url: string; onClose: () => void }) {
  const closeButton = useRef<HTMLButtonElement>(null)

  // Runs once per mount, so a new `onClose` from the parent does not pull the focus back.
  useEffect(() => {
    closeButton.current?.focus()
    // Tints the native window buttons to match the preview.
    void desktopClient.window.setPreviewOverlayActive(true)
    return () => void desktopClient.window.setPreviewOverlayActive(false)
  }, [])

  return (
    <Modal
      className="image-preview-overlay"
      aria-label="候选图预览"
      onDismiss={onClose}
      onClick={({ target, currentTarget }) => {
        // Clicks on the image bubble up to here with the image as their target; only a click on
        // the overlay itself closes.
        if (target === currentTarget) onClose()
      }}
    >
      <button ref={closeButton} type="button" aria-label="关闭预览" onClick={onClose}>
        <Icon of={X} />
      </button>
      <img src={staticImageUrl(url)} alt="作品预览" />
    </Modal>
  )
}

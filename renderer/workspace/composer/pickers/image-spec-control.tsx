import { useState } from 'react'
import { ImageCountChip } from './image-count-chip'
import type { ImageSpecControlCount, ImageSpecControlImage } from './image-spec-control-props'
import './image-spec-control.css'
import { ImageSpecChip } from './image-spec-chip'

interface ImageSpecControlProps {
  image: ImageSpecControlImage
  count: ImageSpecControlCount
  /** Called instead of `onResolutionChange` for 4K when the model does not support it. */
  onUnsupported4k?: () => void
}

/** The chips for the image size and the image count. */
export function ImageSpecControl({ image, count, onUnsupported4k }: ImageSpecControlProps) {
  const [open, setOpen] = useState<'spec' | 'count'>()
  const toggle = (which: 'spec' | 'count') => setOpen(open === which ? undefined : which)
  const close = () => setOpen(undefined)
  // Locking the count remounts its chip, which the popover is anchored to.
  if (open === 'count' && count.locked) close()
  return (
    <div className="image-spec-control">
      <ImageSpecChip
        image={image}
        open={open === 'spec'}
        onToggle={() => toggle('spec')}
        onClose={close}
        onUnsupported4k={onUnsupported4k}
      />
      <ImageCountChip
        count={count}
        open={open === 'count'}
        onToggle={() => toggle('count')}
        onClose={close}
      />
    </div>
  )
}

/*
 * Shows the image's resolution tier and aspect ratio on a chip and edits them, together with the
 * pixel size, in a popover. All values come from `image` and each edit goes straight back through
 * its callbacks, so the form has no draft of its own. Tiers and ratios report on click, while the
 * size fields report raw text as it is typed and call `onCommit` when the editing ends. The caller
 * owns `open`, so closing is a request made through `onClose`.
 */
import { Link, Proportions } from 'lucide-react'
import { useRef } from 'react'
import type { ImageResolutionTier } from '../../../../contract/image-sizes'
import { SegmentedControl } from '../../../ui/fields/segmented-control'
import { TextField } from '../../../ui/fields/text-field'
import { Icon } from '../../../ui/icon'
import { Popover } from '../../../ui/overlays/popover'
import {
  ASPECT_RATIO_OPTIONS,
  aspectRatioLabel,
  IMAGE_RESOLUTION_TIERS,
} from '../../image-spec/aspect-ratios'
import { composerPopoverMiddleware } from './composer-popover-middleware'
import type { ImageSpecControlImage } from './image-spec-control-props'
import { TriggerChip } from './trigger-chip'
import { useFocusOnOpen } from './use-focus-on-open'

interface ImageSpecChipProps {
  image: ImageSpecControlImage
  open: boolean
  onToggle: () => void
  onClose: () => void
  /**
   * Without this callback, 4K goes to `onResolutionChange` like the other tiers, even when
   * `supports4k` is false.
   */
  onUnsupported4k?: () => void
}

export function ImageSpecChip({ image, open, onToggle, onClose, ...rest }: ImageSpecChipProps) {
  const chip = useRef<HTMLButtonElement>(null)
  const { imageResolutionTier: tier, imageAspectRatio, imageWidth, imageHeight } = image.spec
  const ratio = aspectRatioLabel(imageAspectRatio)
  // Used only in the accessible name. With an "auto" ratio the prompt decides the size, so no
  // numbers are announced.
  const size = imageAspectRatio === 'auto' ? '提示词决定尺寸' : `${imageWidth} x ${imageHeight}`
  return (
    <>
      <TriggerChip
        ref={chip}
        icon={Proportions}
        open={open}
        disabled={image.disabled}
        aria-label={`图片规格：${tier} | ${ratio}，${size}`}
        onClick={onToggle}
      >
        {tier}
        <span className="image-spec-divider" />
        {ratio}
      </TriggerChip>
      {open && (
        <Popover
          opener={chip}
          onClose={() => {
            // Escape removes a size field without a blur event.
            image.onCommit()
            // Comes after the commit, because closing unmounts the fields that hold the typed
            // text.
            onClose()
          }}
          label="图片生成规格"
          content="controls"
          width={360}
          middleware={composerPopoverMiddleware()}
        >
          <ImageSpecForm image={image} onClose={onClose} {...rest} />
        </Popover>
      )}
    </>
  )
}

interface ImageSpecFormProps {
  image: ImageSpecControlImage
  onClose: () => void
  onUnsupported4k?: () => void
}

function ImageSpecForm({ image, onClose, onUnsupported4k }: ImageSpecFormProps) {
  // Starts at a current choice instead of the first control, so keyboard users land on what is
  // already selected.
  const form = useFocusOnOpen('[aria-checked="true"]')
  const { disabled = false } = image
  const { imageResolutionTier, imageAspectRatio } = image.spec

  // Picks between two outcomes. For example, 4K with `supports4k` false and a callback present
  // closes the popover, calls the callback and leaves the tier as it was; 2K, or 4K on a model
  // that supports it, is reported and the popover stays open.
  function chooseTier(tier: ImageResolutionTier) {
    if (tier === '4K' && !image.supports4k && onUnsupported4k) {
      onClose()
      onUnsupported4k()
    } else {
      image.onResolutionChange(tier)
    }
  }

  // Under an "auto" ratio there is no size to edit, so both fields are locked although the tier
  // and ratio buttons still work.
  const fixedSize = disabled || imageAspectRatio === 'auto'
  return (
    <div ref={form} className="image-spec-form">
      <h3>分辨率</h3>
      <SegmentedControl
        label="选择图片分辨率"
        options={IMAGE_RESOLUTION_TIERS.map((tier) => ({
          value: tier,
          label: tier,
          disabled,
        }))}
        value={imageResolutionTier}
        onChange={chooseTier}
      />
      <h3>图片比例</h3>
      <div className="image-ratios" role="radiogroup" aria-label="选择图片比例">
        {ASPECT_RATIO_OPTIONS.map(({ value, label }) => (
          // biome-ignore lint/a11y/useSemanticElements: styled as buttons, and each one is a tab stop
          <button
            key={value}
            type="button"
            role="radio"
            aria-checked={value === imageAspectRatio}
            disabled={disabled}
            onClick={() => image.onAspectRatioChange(value)}
          >
            <span className={`image-ratio ratio-${value.replace(':', '-')}`} />
            {label}
          </button>
        ))}
      </div>
      <h3>图片尺寸</h3>
      <div className="image-edges">
        <EdgeInput
          caption="W"
          label="图片宽度"
          value={image.widthInput}
          disabled={fixedSize}
          onChange={image.onWidthChange}
          onCommit={image.onCommit}
        />
        <Icon of={Link} size="small" />
        <EdgeInput
          caption="H"
          label="图片高度"
          value={image.heightInput}
          disabled={fixedSize}
          onChange={image.onHeightChange}
          onCommit={image.onCommit}
        />
      </div>
    </div>
  )
}

/**
 * `value` is text rather than a number, so that an empty or half-typed size can stand in the field
 * until the commit.
 */
interface EdgeInputProps {
  caption: string
  label: string
  value: string
  disabled: boolean
  onChange: (text: string) => void
  onCommit: () => void
}

/**
 * Passes on each keystroke unparsed and calls `onCommit` on blur, even if the text did not change.
 * The caption is hidden from screen readers because `label` already names the field.
 */
function EdgeInput({ caption, label, value, disabled, onChange, onCommit }: EdgeInputProps) {
  return (
    <div className="image-edge">
      <span aria-hidden>{caption}</span>
      <TextField
        inputMode="numeric"
        aria-label={label}
        disabled={disabled}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onBlur={onCommit}
      />
    </div>
  )
}

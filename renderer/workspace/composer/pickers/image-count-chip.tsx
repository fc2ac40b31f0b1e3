/*
 * Shows the number of images to generate on a chip and edits it in a popover with an "auto"
 * checkbox and a slider. The count itself lives with the caller: it arrives in `count`, slider
 * movement goes out through `onChange`, and the end of a gesture goes out through `onCommit`. A
 * ref remembers whether the slider has moved since the last commit, which lets key and blur events
 * pass without committing anything.
 */
import { Images } from 'lucide-react'
import { type SyntheticEvent, useRef } from 'react'
import { clamp } from '../../../ui/clamp'
import { Checkbox } from '../../../ui/fields/checkbox'
import { Slider } from '../../../ui/fields/slider'
import { Popover } from '../../../ui/overlays/popover'
import { Tooltip } from '../../../ui/overlays/tooltip'
import { composerPopoverMiddleware } from './composer-popover-middleware'
import type { ImageSpecControlCount } from './image-spec-control-props'
import { TriggerChip } from './trigger-chip'
import { useFocusOnOpen } from './use-focus-on-open'

const LOCKED_HINT = '提示词已生成，不能修改图片张数'

interface ImageCountChipProps {
  count: ImageSpecControlCount
  open: boolean
  onToggle: () => void
  onClose: () => void
}

export function ImageCountChip({ count, open, onToggle, onClose }: ImageCountChipProps) {
  const chip = useRef<HTMLButtonElement>(null)
  const text = count.value === 'auto' ? '自动' : `${count.value}张`
  const button = (
    <TriggerChip
      ref={chip}
      icon={Images}
      open={open}
      chevron={!count.locked}
      disabled={count.disabled}
      aria-label={`生成图片数量：${text}${count.locked ? `，${LOCKED_HINT}` : ''}`}
      onClick={onToggle}
    >
      {text}
    </TriggerChip>
  )
  return (
    <>
      {count.locked ? <Tooltip text={LOCKED_HINT}>{button}</Tooltip> : button}
      {open && (
        <Popover
          opener={chip}
          onClose={onClose}
          label="生成张数设置"
          content="controls"
          width={260}
          middleware={composerPopoverMiddleware('center')}
        >
          <ImageCountForm count={count} />
        </Popover>
      )}
    </>
  )
}

function ImageCountForm({ count }: { count: ImageSpecControlCount }) {
  // Skips disabled inputs; when nothing matches, the focus stays where it was.
  const form = useFocusOnOpen('input:not(:disabled)')
  const moved = useRef(false)
  // "auto" carries no number, so the last manual count gives the slider its position.
  const manualCount = count.value === 'auto' ? count.lastManual : count.value
  // Keeps the thumb inside the track: a `lastManual` of 9 with a maximum of 4 shows 4.
  const sliderValue = clamp(manualCount, 1, count.maximum)

  function commit(event: SyntheticEvent<HTMLInputElement>) {
    // Cleared before reporting, so the blur that follows a pointer release doesn't commit the same
    // number twice.
    moved.current = false
    count.onCommit(event.currentTarget.valueAsNumber)
  }
  // Tabbing through the slider must not turn "auto" into a number.
  function commitWhenMoved(event: SyntheticEvent<HTMLInputElement>) {
    if (moved.current) commit(event)
  }

  return (
    <div ref={form} className="image-count-form">
      <strong>{count.value === 'auto' ? '自动' : `${sliderValue} 张`}</strong>
      <Checkbox
        id="agent-target-count-auto"
        size="compact"
        checked={count.value === 'auto'}
        disabled={count.disabled}
        onChange={(event) => count.onAutoChange(event.target.checked)}
      >
        自动
      </Checkbox>
      <Slider
        id="agent-target-count-range"
        aria-label="生成图片张数滑杆"
        min={1}
        max={count.maximum}
        value={sliderValue}
        disabled={count.disabled}
        onChange={(event) => {
          // Arrow keys change the value before the key is released, so `commitWhenMoved` finds
          // this set on key up.
          moved.current = true
          count.onChange(event.target.valueAsNumber)
        }}
        onPointerUp={commit}
        onPointerCancel={commitWhenMoved}
        onKeyUp={commitWhenMoved}
        onBlur={commitWhenMoved}
      />
    </div>
  )
}

/*
 * Lets the user choose the image model from a menu that opens from a chip. Only the open state is
 * kept here: the chosen id comes in as `value` and a new one leaves through `onChange`. One list,
 * the default model followed by the given profiles, supplies both the chip's text and the menu's
 * entries.
 */
import { Cpu } from 'lucide-react'
import { useRef, useState } from 'react'
import type { ImageModelProfile } from '../../../../contract/image-models'
import { moveMenuFocus } from '../../../ui/arrow-key-focus'
import { MenuItem } from '../../../ui/menu-item'
import { Popover } from '../../../ui/overlays/popover'
import { type ModelChoice, SERVER_MODEL } from '../models/model-choice'
import { composerPopoverMiddleware } from './composer-popover-middleware'
import './model-picker.css'
import { TriggerChip } from './trigger-chip'
import { useFocusOnOpen } from './use-focus-on-open'

interface ModelPickerProps {
  value: ModelChoice
  /** The profiles that can be used to generate. */
  profiles: readonly ImageModelProfile[]
  onChange: (choice: ModelChoice) => void
}

const DEFAULT_MODEL = { id: SERVER_MODEL, name: '默认模型' }

export function ModelPicker({ value, profiles, onChange }: ModelPickerProps) {
  const [open, setOpen] = useState(false)
  const chip = useRef<HTMLButtonElement>(null)
  // The default is present even when `profiles` is empty, so the menu has at least one entry. A
  // `value` that matches no entry is shown on the chip as 本机模型.
  const models = [DEFAULT_MODEL, ...profiles]
  return (
    <>
      <TriggerChip ref={chip} icon={Cpu} open={open} chevron onClick={() => setOpen(!open)}>
        <span className="model-picker-name">
          {models.find((model) => model.id === value)?.name ?? '本机模型'}
        </span>
      </TriggerChip>
      {open && (
        <Popover
          opener={chip}
          onClose={() => setOpen(false)}
          label="选择图片模型"
          width={240}
          middleware={composerPopoverMiddleware()}
        >
          <ModelMenu
            models={models}
            value={value}
            onChoose={(choice) => {
              setOpen(false)
              // The chosen item disappears with the popover and would take the focus with it, so
              // the chip gets it back first.
              chip.current?.focus()
              onChange(choice)
            }}
          />
        </Popover>
      )}
    </>
  )
}

interface ModelMenuProps {
  /**
   * Only the fields that the default model and the profiles have in common.
   */
  models: readonly { id: string; name: string }[]
  value: ModelChoice
  onChoose: (choice: ModelChoice) => void
}

function ModelMenu({ models, value, onChoose }: ModelMenuProps) {
  // Starts at the checked model. If `value` matches no entry, nothing is checked and the focus is
  // not moved.
  const menu = useFocusOnOpen('[aria-checked="true"]')
  return (
    <div ref={menu} role="menu" aria-label="选择图片模型" tabIndex={-1} onKeyDown={moveMenuFocus}>
      <h3 className="model-picker-title">选择图片模型</h3>
      {models.map((model) => (
        <MenuItem key={model.id} checked={model.id === value} onClick={() => onChoose(model.id)}>
          <span className="model-picker-name">{model.name}</span>
        </MenuItem>
      ))}
    </div>
  )
}

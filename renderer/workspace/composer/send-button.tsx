/*
 * Renders the composer's submit button, with an arrow that gives way to the busy state while
 * `processing` is true. It has no click handler, because `type="submit"` leaves the sending to the
 * surrounding form. The button has no text, so `label` names it for screen readers as well as in
 * the tooltip.
 */
import { ArrowUp } from 'lucide-react'
import { Button } from '../../ui/button'
import { Icon } from '../../ui/icon'
import { Tooltip } from '../../ui/overlays/tooltip'
import './send-button.css'

interface SendButtonProps {
  label: string
  disabled: boolean
  /** A message or an upload is pending. */
  processing?: boolean
}

export function SendButton({ label, disabled, processing = false }: SendButtonProps) {
  return (
    <Tooltip text={label}>
      <Button
        variant="primary"
        size="main"
        type="submit"
        className={processing ? 'composer-send is-processing' : 'composer-send'}
        aria-label={label}
        disabled={disabled}
        busy={processing}
      >
        {!processing && <Icon of={ArrowUp} />}
      </Button>
    </Tooltip>
  )
}

/*
 * Renders the button that requests a separation of the image and shows the credits for it. What it
 * displays is read from the island through subscriptions, and a click passes the whole island to
 * `requestSeparation`; the component keeps no state of its own.
 */
import { Coins, Sparkles } from 'lucide-react'
import { Button } from '../../../renderer/ui/button'
import { Icon } from '../../../renderer/ui/icon'
import { isSeparated } from '../../island/gates'
import { requestSeparation } from '../../separation/request-separation'
import { canRequestSeparation, separationButtonLabel } from '../../separation/separation-controls'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import './separation-button.css'

export function SeparationButton() {
  const island = useIsland()
  const separated = useIslandValue(isSeparated)
  // Enabled and pending are separate subscriptions: the first drives `disabled`, the second only
  // the busy look, so a pending request doesn't disable the button here unless
  // `canRequestSeparation` says so.
  const enabled = useIslandValue(canRequestSeparation)
  const label = useIslandValue(separationButtonLabel)
  const pending = useIslandState((state) => state.separationRequestPending)
  const credits = useIslandState((state) => state.currentDocument.separation_credits)
  return (
    <Button
      variant={separated ? 'plain' : 'primary'}
      icon={Sparkles}
      busy={pending}
      disabled={!enabled}
      onClick={() => requestSeparation(island)}
    >
      {label}
      <span className="separation-credits">
        <Icon of={Coins} size="chevron" />
        {credits}
      </span>
    </Button>
  )
}

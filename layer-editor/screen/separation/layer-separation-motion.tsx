/*
 * Shows the original image as a card while its layers are being separated and lets the user
 * cancel. On mount it registers a reveal function on the island, through which other code starts
 * the closing animation. That animation reports back through revealPhase in the store, which swaps
 * the waiting message for the finished one. On unmount the animation's signal is aborted and the
 * function is withdrawn.
 */
import { Check, Sparkles } from 'lucide-react'
import { type CSSProperties, useEffect, useRef, useTransition } from 'react'
import { resolveLayerAssetUrl } from '../../../renderer/layer-host/layer-assets'
import { Button } from '../../../renderer/ui/button'
import { Icon } from '../../../renderer/ui/icon'
import { WORKSPACE_LAYOUT } from '../../island/workspace/workspace-layout'
import { cancelSeparation } from '../../separation/cancel-separation'
import { canCancelSeparation } from '../../separation/separation-controls'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { comparisonPanels, useScreenElements } from '../screen-elements'
import './layer-separation-motion.css'
import { playReveal } from './play-reveal'

/** The card that stands for the document during a separation, and turns into its result. */
export function LayerSeparationMotion() {
  const island = useIsland()
  const elements = useScreenElements()
  const card = useRef<HTMLElement>(null)
  const status = useRef<HTMLDivElement>(null)
  const { width, height } = useIslandState((state) => state.currentDocument.canvas)
  const sourceUrl = useIslandState((state) => state.currentDocument.source_url)
  const isRevealing = useIslandState((state) => state.revealPhase === 'revealing')

  // Registration and cleanup belong together: the island must not keep a reveal function whose
  // card is gone.
  useEffect(() => {
    const controller = new AbortController()
    // Both elements are rendered unconditionally, so their refs are set by the time an effect
    // runs. The assertions hold only as long as that stays true.
    const own = { card: card.current!, status: status.current! }
    // Passed to playReveal as a callback, so the animation decides the moment at which the status
    // text changes.
    const onRevealing = () => island.store.setState({ revealPhase: 'revealing' })
    // The panels are looked up when reveal is called and not on registration, so panels that
    // appear after this card mounted are included.
    island.separationMotion = {
      reveal: () =>
        playReveal({ ...own, panels: comparisonPanels(elements) }, onRevealing, controller.signal),
    }
    // A document that is opened during a separation shows nothing else.
    island.onReady()
    return () => {
      // The signal goes to every playReveal call made from this effect, so one abort reaches a
      // reveal that is still running.
      controller.abort()
      island.separationMotion = null
    }
  }, [island, elements])

  // The frame receives the canvas's proportions as a custom property for the stylesheet; 1600 by
  // 900 gives about 1.78. The cast is needed because CSSProperties does not list custom
  // properties.
  return (
    <div className="separation-motion" data-revealing={isRevealing}>
      <div className="separation-frame" style={{ '--aspect': width / height } as CSSProperties}>
        <div ref={status} className="separation-status" role="status">
          {isRevealing ? <DoneStatus /> : <WaitingStatus />}
        </div>
        <figure ref={card} className="separation-card">
          <div className="separation-image">
            <img src={resolveLayerAssetUrl(sourceUrl)} alt="原始图片" draggable={false} />
            <span className="separation-emblem">
              <Icon of={Sparkles} />
            </span>
          </div>
          <figcaption style={{ height: WORKSPACE_LAYOUT.caption }}>
            <strong>原图</strong>
            <CancelButton />
          </figcaption>
        </figure>
      </div>
    </div>
  )
}

function WaitingStatus() {
  return (
    <>
      <Icon of={Sparkles} size="small" />
      <strong className="separation-waiting-text">正在分离文字和背景图层</strong>
    </>
  )
}

function DoneStatus() {
  return (
    <>
      <Icon of={Check} size="small" className="separation-done-mark" />
      <strong>图文分离完成</strong>
      <span className="layer-editor-note">在右侧画布切换背景图与重建图</span>
    </>
  )
}

function CancelButton() {
  const island = useIsland()
  const cancelable = useIslandValue(canCancelSeparation)
  // If cancelSeparation returns a promise, the transition stays pending until it settles, which
  // keeps the button busy without a separate flag.
  const [isCanceling, startCanceling] = useTransition()
  // This return has to come after the hooks, since React needs them called in the same order on
  // every render.
  if (!cancelable) return null
  return (
    <Button
      variant="plain"
      size="compact"
      busy={isCanceling}
      onClick={() => startCanceling(() => cancelSeparation(island))}
    >
      取消
    </Button>
  )
}

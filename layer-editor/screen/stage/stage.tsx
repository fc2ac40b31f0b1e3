/*
 * Assembles the stage: the document in the middle and the toolbars, popovers and alerts over it.
 * `StageContent` swaps the document's layout as the separation proceeds, while `LiveCanvas` is
 * rendered beside it and so stays mounted through the swap. The layouts contain a `LiveCanvasSlot`
 * where the canvas belongs. Input on the whole section goes through `useStageInput` first.
 */
import { Maximize, Minimize } from 'lucide-react'
import { IconButton } from '../../../renderer/ui/icon-button'
import { isSeparated, isSeparating } from '../../island/gates'
import type { Island } from '../../island/island'
import { workspaceHand } from '../../island/workspace/pan-workspace'
import { toggleLayout } from '../../island/workspace/toggle-panel'
import { showsWaitingCard } from '../../separation/separation-controls'
import { AlertBar } from '../alert-bar'
import { LiveCanvas } from '../canvas/live-canvas'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { PastePrompt } from '../repair/paste-prompt'
import { RegionCopyButton } from '../repair/region-copy-button'
import { RepairPopover } from '../repair/repair-popover'
import { useScreenElements } from '../screen-elements'
import { LayerSeparationMotion } from '../separation/layer-separation-motion'
import { Toolbar } from '../toolbar/toolbar'
import { ComparisonWorkspace } from './comparison-workspace'
import { ImageContextToolbar } from './image-context-toolbar'
import { SingleCanvas } from './single-canvas'
import './stage.css'
import { useStageInput } from './use-stage-input'
import { ZoomControls } from './zoom-controls'

/** The document between the side panels, and the controls that float over it. */
export function Stage() {
  const { stage } = useScreenElements()
  const hand = useIslandValue(handState)
  const showsCard = useIslandValue(showsWaitingCard)
  // The hook binds its listeners to the section once, in an effect after mounting. The section
  // must therefore be rendered unconditionally: a replaced element would get no listeners.
  useStageInput()
  return (
    <section ref={stage} className="layer-stage" data-hand={hand}>
      <StageContent />
      <LiveCanvas />
      {showsCard && <LayerSeparationMotion />}
      <ImageContextToolbar />
      <Toolbar />
      <RepairPopover />
      <PastePrompt />
      <MaximizeButton />
      <ZoomControls />
      <RegionCopyButton />
      <AlertBar />
    </section>
  )
}

/**
 * A pan in progress wins over mere readiness. For undefined, React leaves out the `data-hand`
 * attribute altogether.
 */
function handState(island: Island): 'panning' | 'ready' | undefined {
  if (island.store.getState().workspacePan) return 'panning'
  return workspaceHand(island) ? 'ready' : undefined
}

function StageContent() {
  const separating = useIslandValue(isSeparating)
  const separated = useIslandValue(isSeparated)
  // Tested before `separated`, so neither layout shows during a separation, whatever the other
  // gate says.
  if (separating) return null
  return separated ? <ComparisonWorkspace /> : <SingleCanvas />
}

/**
 * Toggles the same `canvasMaximized` flag that makes the side panels disappear. It is disabled
 * during a reveal, when a change of layout would shift the places that the panels are moving to.
 */
function MaximizeButton() {
  const island = useIsland()
  const maximized = useIslandState((state) => state.canvasMaximized)
  const isRevealing = useIslandState((state) => state.revealPhase !== 'idle')
  return (
    <div className="stage-maximize stage-card">
      <IconButton
        size="control"
        iconSize="small"
        icon={maximized ? Minimize : Maximize}
        label={maximized ? '退出全屏显示' : '全屏显示'}
        pressed={maximized}
        disabled={isRevealing}
        onClick={() => toggleLayout(island, 'canvasMaximized')}
      />
    </div>
  )
}

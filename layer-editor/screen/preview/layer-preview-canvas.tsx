import { useLayoutEffect, useRef, useState } from 'react'
import type { Island } from '../../island/island'
import { type IslandState, type Surface, surfaceOf } from '../../island/state'
import { useIsland, useIslandState, useIslandValue } from '../island-context'
import { useScreenElements } from '../screen-elements'
import './layer-preview-canvas.css'
import { PreviewBackground } from './preview-background'
import { PreviewTiles } from './preview-tiles'

const RENDERER_RETRY_MS = 100
/** The backdrop shows only during a pan or zoom, so it can wait for a pause in the editing. */
const BACKDROP_DELAY_MS = 800

/** "backdrop" lies behind a cropped live canvas. A hidden preview keeps its tiles for later. */
type PreviewMode = 'still' | 'backdrop' | 'hidden'

/** A still image of a surface, drawn from a copy of the graph. */
export function LayerPreviewCanvas({ surface }: { surface: Surface }) {
  const island = useIsland()
  const { stage } = useScreenElements()
  const element = useRef<HTMLDivElement>(null)
  const [tiles, setTiles] = useState<PreviewTiles | null>(null)
  const mode = useIslandState((state) => previewMode(state, surface))
  const paused = useIslandState(isPaused)
  const version = useIslandValue(() => (mode === 'hidden' ? null : previewVersion(island, surface)))

  useLayoutEffect(() => {
    const created = new PreviewTiles(island, surface, element.current!)
    setTiles(created)
    return () => created.dispose()
  }, [island, surface])

  useLayoutEffect(() => {
    if (!tiles || paused || !version) return
    let frame = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    function render() {
      if (!island.editor.renderer?.fontsLoaded) timer = setTimeout(render, RENDERER_RETRY_MS)
      else if (stage.current)
        tiles?.update(stage.current.getBoundingClientRect(), { coarse: mode === 'backdrop' })
    }
    if (mode === 'backdrop') timer = setTimeout(render, BACKDROP_DELAY_MS)
    else frame = requestAnimationFrame(render)
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
  }, [island, stage, tiles, mode, paused, version])

  return (
    <div ref={element} className="layer-preview" data-surface={surface} data-mode={mode}>
      <PreviewBackground surface={surface} />
    </div>
  )
}

function previewMode({ viewMode, viewportCrop }: IslandState, surface: Surface): PreviewMode {
  if (surfaceOf(viewMode) !== surface) return 'still'
  return viewMode === surface && viewportCrop.cropped ? 'backdrop' : 'hidden'
}

function isPaused(state: IslandState): boolean {
  const isLaidOut = state.viewportCrop.width > 0
  return (
    !isLaidOut ||
    state.zoomPreviewing ||
    state.workspacePan !== null ||
    state.revealPhase !== 'idle'
  )
}

/** The values whose change may require new tiles. Toggling a side panel resizes the stage. */
function previewVersion({ store, editor }: Island, surface: Surface): unknown[] {
  const state = store.getState()
  return [
    state.previewRevisions[surface],
    editor.renderer?.fontGeneration,
    state.workspaceZoom,
    state.workspaceOffset,
    state.stageResizeCount,
    state.sourcePanelVisible,
    state.resultPanelVisible,
  ]
}

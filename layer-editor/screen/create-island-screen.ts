/*
 * Builds the object through which the island reaches the page: it covers zoom changes, asks for
 * confirmation, waits for renders and frames, measures the stage and handles the focus.
 */
import { flushSync } from 'react-dom'
import type { Island, IslandScreen, StageLayout } from '../island/island'
import { createZoomHandoff } from './canvas/zoom-handoff'
import { TEXT_ENTRY } from './keyboard/handle-editor-keydown'
import { currentCanvasHost, type ScreenElements } from './screen-elements'

export function createIslandScreen(
  island: Island,
  elements: ScreenElements,
  confirm: IslandScreen['confirm'],
): IslandScreen {
  return {
    ...createZoomHandoff(island, elements.liveCanvas),
    confirm,
    afterUpdate,
    nextFrame: () => new Promise((resolve) => requestAnimationFrame(() => resolve())),
    measureStage: () => measureStage(elements),
    focusProjectName() {
      elements.projectName.current?.focus()
      elements.projectName.current?.select()
    },
    isTyping: () => document.activeElement?.matches(TEXT_ENTRY) === true,
  }
}

/**
 * The empty `flushSync` makes React apply waiting urgent updates before the promise resolves, so
 * the caller can then read the updated DOM.
 */
async function afterUpdate(): Promise<void> {
  // The caller may be an effect, where React can't flush.
  await Promise.resolve()
  flushSync(() => {})
}

/**
 * All boxes are in viewport coordinates. The result is null until both stage and toolbar are
 * mounted, whereas a missing canvas host only leaves its own field null.
 */
function measureStage(elements: ScreenElements): StageLayout | null {
  const { stage, toolbar } = elements
  if (!stage.current || !toolbar.current) return null
  return {
    stage: stage.current.getBoundingClientRect(),
    toolbarRight: toolbar.current.getBoundingClientRect().right,
    canvasHost: currentCanvasHost(elements)?.getBoundingClientRect() ?? null,
    pixelRatio: devicePixelRatio,
  }
}

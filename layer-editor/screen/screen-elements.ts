import { createContext, createRef, type RefObject, use } from 'react'

/** The DOM nodes that several parts of the screen measure, focus or move. */
export interface ScreenElements {
  stage: RefObject<HTMLElement | null>
  toolbar: RefObject<HTMLDivElement | null>
  projectName: RefObject<HTMLInputElement | null>
  /**
   * The live canvas is rendered into this element, which moves between the canvas hosts. A portal
   * whose target changed would remount the canvas and lose its renderer and text edit.
   */
  liveCanvas: HTMLElement
}

export function createScreenElements(): ScreenElements {
  const liveCanvas = document.createElement('div')
  liveCanvas.className = 'live-canvas'
  return { stage: createRef(), toolbar: createRef(), projectName: createRef(), liveCanvas }
}

export const ScreenElementsContext = createContext<ScreenElements | null>(null)

export function useScreenElements(): ScreenElements {
  const elements = use(ScreenElementsContext)
  if (!elements) throw new Error('useScreenElements must be used inside LayerEditorIsland')
  return elements
}

/** The image area of a panel, or of the single canvas, that the current view works in. */
export function currentCanvasHost({ stage }: ScreenElements): HTMLElement | null {
  return stage.current?.querySelector('.canvas-host[data-current="true"]') ?? null
}

/** The shown panels of the comparison workspace, the source first. */
export function comparisonPanels({ stage }: ScreenElements): HTMLElement[] {
  return [...(stage.current?.querySelectorAll<HTMLElement>('.layer-comparison-panel') ?? [])]
}

/*
 * Lays out the editor's screen and connects it to the island that holds its state. The panels get
 * the island, its editor and the shared screen elements through contexts. An effect starts the
 * island with an object for reaching the page; being the parent's effect, it runs after the panels
 * have mounted.
 */
import { type MouseEvent, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { provideEditor } from '../../engine/view/editor-context'
import type { Island } from '../island/island'
import { startIsland } from '../island/start-island'
import { createIslandScreen } from './create-island-screen'
import { IslandContext } from './island-context'
import { useEditorKeys } from './keyboard/use-editor-keys'
import './layer-editor-island.css'
import { useConfirmation } from '../../renderer/ui/overlays/use-confirmation'
import { LayerPanel } from './layers/layer-panel'
import { PropertiesPanel } from './properties/properties-panel'
import { createScreenElements, ScreenElementsContext } from './screen-elements'
import { Stage } from './stage/stage'
import { TopBar } from './top-bar/top-bar'
import { useCommitFieldOnDispose } from './use-commit-field-on-dispose'

const FOCUSED_TOOL_BUTTON =
  '.layer-editor :is(.ov-icon-button, .zoom-controls button, [role="radio"]):focus'

/** The editor's screen. It starts the island; the mount's disposer ends it. */
export function LayerEditorIsland({ island }: { island: Island }) {
  // Created once per mount. A new object on each render would run the effect below again and start
  // the island again.
  const [elements] = useState(createScreenElements)
  const { confirm, dialog } = useConfirmation()
  // Reads the store directly, because the island hooks need the context that this component itself
  // provides further down.
  const colorChecking = useStore(island.screenStore, (state) => state.colorChecking)
  useEditorKeys(island, elements)
  useCommitFieldOnDispose(island)
  useEffect(() => {
    void startIsland(island, createIslandScreen(island, elements, confirm))
  }, [island, elements, confirm])

  return provideEditor(
    island.editor,
    <IslandContext value={island}>
      <ScreenElementsContext value={elements}>
        <div
          className="layer-editor"
          onClickCapture={blurClickedToolButton}
          data-color-checking={colorChecking}
        >
          <TopBar />
          <div className="layer-editor-main">
            <LayerPanel />
            <Stage />
            <PropertiesPanel />
          </div>
          {dialog}
        </div>
      </ScreenElementsContext>
    </IslandContext>,
  )
}

/**
 * If a clicked tool button kept the focus, the next shortcut would give it a focus ring, which
 * looks like a second active tool.
 */
function blurClickedToolButton({ detail }: MouseEvent): void {
  // A click made with Enter or Space has a `detail` of 0, so keyboard users keep their place.
  const isMouseClick = detail > 0
  // This runs in the capture phase, before the button's own handler, so a focus set by that
  // handler is not taken away. Text fields don't match the selector and keep theirs.
  if (isMouseClick) document.querySelector<HTMLElement>(FOCUSED_TOOL_BUTTON)?.blur()
}

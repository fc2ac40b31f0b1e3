/*
 * Builds the vertical toolbar: editor tools, repair tools, quick text and image upload, history,
 * and deletion. Most buttons are `ToolButton`s that get a predicate over the island and subscribe
 * to it themselves, and their clicks call the matching island action. Editor tools come from
 * lists, so their buttons are generated, whereas the others are written out. Image upload needs a
 * file input as well and has its own component.
 */
import { ImagePlus, Redo2, TextCursorInput, Trash2, Undo2 } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { onSingleClick } from '../../../renderer/ui/on-single-click'
import {
  canChooseTool,
  canDeleteSelection,
  canStepHistory,
  editingLocked,
  highlightedTool,
} from '../../island/gates'
import { addQuickText } from '../../island/tools/add-quick-text'
import { chooseTool } from '../../island/tools/choose-tool'
import { deleteSelection } from '../../island/tools/delete-selection'
import { keepingCaret, redoInIsland, undoInIsland } from '../../island/tools/undo-redo'
import { uploadOverlayImage } from '../../island/tools/upload-overlay-image'
import { useIsland, useIslandState } from '../island-context'
import {
  RegionSelectionButton,
  RepairToolButton,
  ResetAndApplyButtons,
} from '../repair/repair-tool-buttons'
import { useScreenElements } from '../screen-elements'
import { ToolButton } from './tool-button'
import './toolbar.css'
import { DRAWING_TOOLS, NAVIGATION_TOOLS, type TOOLS } from './tools'

/**
 * Read once when the module loads. It only affects the tooltips, such as '撤销 ⌘+Z' on a Mac and '撤销
 * ⌃+Z' elsewhere; no shortcut is bound here.
 */
const MODIFIER_SIGN = /Mac|iPhone|iPad|iPod/i.test(navigator.platform) ? '⌘' : '⌃'

/**
 * Selects only the reveal flag from the state. Enabled states are passed down as functions instead
 * of values, so a change in the undo history, for example, is picked up by the button's own
 * subscription. Evaluating a gate here without subscribing would leave a button stale.
 */
export function Toolbar() {
  const island = useIsland()
  // The ref comes from the shared screen elements, which makes the toolbar's element reachable
  // from other components.
  const { toolbar } = useScreenElements()
  // `inert` blocks clicks and focus for the whole toolbar at once, on top of the buttons' own
  // gates.
  const isRevealing = useIslandState((state) => state.revealPhase !== 'idle')
  return (
    <div
      ref={toolbar}
      className="layer-toolbar stage-card"
      role="toolbar"
      aria-label="画布工具栏"
      aria-orientation="vertical"
      inert={isRevealing}
    >
      <EditorTools tools={NAVIGATION_TOOLS} />
      <EditorTools tools={DRAWING_TOOLS} />
      <ToolbarGroup>
        <RepairToolButton tool="pencil" />
        <RepairToolButton tool="eraser" />
        <RegionSelectionButton />
        <RepairToolButton tool="heal" />
        <RepairToolButton tool="clone" />
      </ToolbarGroup>
      <ToolbarGroup>
        <ToolButton
          icon={TextCursorInput}
          label="快速加字"
          isEnabled={() => !editingLocked(island)}
          onClick={onSingleClick(() => addQuickText(island))}
        />
        <AddImageButton />
      </ToolbarGroup>
      <ToolbarGroup>
        <ToolButton
          icon={Undo2}
          label="撤销"
          tooltip={`撤销 ${MODIFIER_SIGN}+Z`}
          isEnabled={() => canStepHistory(island, 'canUndo')}
          onClick={() => keepingCaret(island, undoInIsland)}
        />
        <ToolButton
          icon={Redo2}
          label="重做"
          tooltip={`重做 ⇧+${MODIFIER_SIGN}+Z`}
          isEnabled={() => canStepHistory(island, 'canRedo')}
          onClick={() => keepingCaret(island, redoInIsland)}
        />
        <ResetAndApplyButtons />
      </ToolbarGroup>
      <ToolbarGroup>
        <ToolButton
          icon={Trash2}
          label="删除"
          tooltip="删除 Del"
          isEnabled={canDeleteSelection}
          onClick={() => deleteSelection(island)}
        />
      </ToolbarGroup>
    </div>
  )
}

function ToolbarGroup({ children }: { children: ReactNode }) {
  return <div className="layer-toolbar-group">{children}</div>
}

/**
 * Renders one group of mutually exclusive tools. Passing `isActive` turns each into a toggle
 * button, pressed when `highlightedTool` returns its id. The comparison uses the highlighted tool
 * and not the last one clicked, so the pressed look follows the island's state. Ids serve as React
 * keys and must be unique within a list.
 */
function EditorTools({ tools }: { tools: Readonly<typeof TOOLS> }) {
  const island = useIsland()
  return (
    <ToolbarGroup>
      {tools.map(({ id, icon, label, hint, shortcut }) => (
        <ToolButton
          key={id}
          icon={icon}
          label={label}
          tooltip={`${hint} ${shortcut}`}
          isEnabled={() => canChooseTool(island, id)}
          isActive={() => highlightedTool(island) === id}
          onClick={() => chooseTool(island, id)}
        />
      ))}
    </ToolbarGroup>
  )
}

/**
 * Opens the browser's file dialog through a hidden input, because a plain button can't do so
 * itself. The input stays mounted next to the button, so the ref is set by the time of a click.
 */
function AddImageButton() {
  const island = useIsland()
  // Drives the busy look and the tooltip. Whether the button can be clicked is decided separately,
  // by `editingLocked`.
  const uploading = useIslandState((state) => state.uploading)
  const fileInput = useRef<HTMLInputElement>(null)
  return (
    <>
      <ToolButton
        icon={ImagePlus}
        label="添加图片"
        tooltip={uploading ? '上传中…' : undefined}
        busy={uploading}
        isEnabled={() => !editingLocked(island)}
        onClick={() => fileInput.current?.click()}
      />
      <input
        ref={fileInput}
        type="file"
        hidden
        accept="image/png,image/jpeg,image/webp"
        onChange={({ target }) => {
          // The file must be taken out before the reset below, which empties the input's file
          // list. The upload runs on without being awaited, so the reset doesn't wait for it. With
          // no file chosen, the argument is undefined.
          void uploadOverlayImage(island, target.files?.[0])
          // Lets the same file fire `change` again.
          target.value = ''
        }}
      />
    </>
  )
}

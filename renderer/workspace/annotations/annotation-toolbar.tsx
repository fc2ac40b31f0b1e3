/*
 * Renders the tool buttons, the delete button and the zoom controls. It holds no state: the parent
 * passes in the current tool and scale, and each click goes back through a callback. `disabled`
 * switches off every button, while a missing `onDelete` or `zoom` switches off just the buttons
 * that need it.
 */
import {
  Hand,
  type LucideIcon,
  Maximize,
  MousePointer2,
  MoveUpRight,
  Trash2,
  ZoomIn,
  ZoomOut,
} from 'lucide-react'
import type { Ref } from 'react'
import { Icon } from '../../ui/icon'
import { IconButton } from '../../ui/icon-button'
import { Tooltip } from '../../ui/overlays/tooltip'

export type AnnotationTool = 'annotate' | 'select' | 'pan'

/**
 * The array order is the button order. `text` is shown on the button, while `label` replaces it as
 * the accessible name.
 */
const TOOLS: { tool: AnnotationTool; text: string; label: string; icon: LucideIcon }[] = [
  { tool: 'annotate', text: '标注', label: '标注', icon: MoveUpRight },
  { tool: 'select', text: '选择', label: '选择批注', icon: MousePointer2 },
  { tool: 'pan', text: '移动', label: '移动画布', icon: Hand },
]

export function AnnotationToolbar({
  ref,
  tool,
  onToolChange,
  onDelete,
  zoom,
  disabled,
}: {
  /**
   * Gives the parent the root element, which the editor hands on to its camera hook.
   */
  ref: Ref<HTMLDivElement>
  tool: AnnotationTool
  onToolChange: (tool: AnnotationTool) => void
  /** `undefined` while nothing is selected. */
  onDelete: (() => void) | undefined
  /** The zoom controls; `undefined` until the image has loaded. */
  zoom: { scale: number; to: (scale: number) => void; fit: () => void } | undefined
  disabled: boolean
}) {
  // The fallback makes the readout show 100% before there is an image; the zoom buttons are
  // disabled then.
  const scale = zoom?.scale ?? 1
  // The buttons step by a factor of 1.2, so zooming in from 0.5 gives 0.6 and zooming out returns
  // to 0.5. No limit is applied here.
  const isZoomDisabled = disabled || !zoom
  return (
    <div ref={ref} className="annotation-toolbar" role="toolbar" aria-label="批注工具栏">
      {TOOLS.map(({ tool: value, text, label, icon }) => (
        <button
          key={value}
          type="button"
          className="annotation-tool"
          aria-label={label}
          aria-pressed={tool === value}
          disabled={disabled}
          onClick={() => onToolChange(value)}
        >
          <Icon of={icon} />
          {text}
        </button>
      ))}
      <IconButton
        icon={Trash2}
        label="删除选中批注"
        size="control"
        disabled={disabled || !onDelete}
        onClick={onDelete}
      />
      <hr />
      <IconButton
        icon={ZoomOut}
        label="缩小画布"
        size="control"
        disabled={isZoomDisabled}
        onClick={() => zoom?.to(scale / 1.2)}
      />
      <Tooltip text="原图 100%">
        <button
          type="button"
          className="annotation-zoom"
          aria-label="原图 100%"
          disabled={isZoomDisabled}
          onClick={() => zoom?.to(1)}
        >
          {Math.round(scale * 100)}%
        </button>
      </Tooltip>
      <IconButton
        icon={ZoomIn}
        label="放大画布"
        size="control"
        disabled={isZoomDisabled}
        onClick={() => zoom?.to(scale * 1.2)}
      />
      <IconButton
        icon={Maximize}
        label="适应画布"
        size="control"
        disabled={isZoomDisabled}
        onClick={zoom?.fit}
      />
    </div>
  )
}

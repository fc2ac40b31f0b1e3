/*
 * Draws the frame that the layer list and the properties share: a titled header with a collapse
 * button, and the content below it. The `panel` prop picks an entry of a table, and that entry
 * names the state flag which the frame both reads and toggles. Collapsing keeps the header, while
 * a maximized canvas removes the whole frame.
 */
import { PanelLeftClose, PanelLeftOpen, PanelRightClose, PanelRightOpen } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '../../renderer/ui/icon-button'
import { toggleLayout } from '../island/workspace/toggle-panel'
import { useIsland, useIslandState } from './island-context'
import './side-panel.css'

/**
 * `flag` is a key of the island's state and also the argument of `toggleLayout`, so reading and
 * toggling can't drift apart. `as const` keeps the flags as literal types, which `state[flag]`
 * needs to type-check.
 */
const PANELS = {
  layers: {
    title: '图层',
    flag: 'layersCollapsed',
    collapseIcon: PanelLeftClose,
    expandIcon: PanelLeftOpen,
  },
  properties: {
    title: '属性',
    flag: 'propertiesCollapsed',
    collapseIcon: PanelRightClose,
    expandIcon: PanelRightOpen,
  },
} as const

interface SidePanelProps {
  panel: keyof typeof PANELS
  /** Shown after the title. */
  detail: string | number
  children: ReactNode
}

/** The frame of the layer list and of the properties. */
export function SidePanel({ panel, detail, children }: SidePanelProps) {
  const island = useIsland()
  const { title, flag, collapseIcon, expandIcon } = PANELS[panel]
  const collapsed = useIslandState((state) => state[flag])
  const maximized = useIslandState((state) => state.canvasMaximized)
  // During a reveal the panel stays visible but `inert`, so it takes neither clicks nor focus.
  const isRevealing = useIslandState((state) => state.revealPhase !== 'idle')
  // This return must stay below the hooks, since React needs the same hooks on every render. Both
  // maximizing and collapsing unmount `children`, so local component state in them is lost.
  if (maximized) return null
  return (
    <aside
      className="side-panel"
      aria-label={title}
      data-panel={panel}
      data-collapsed={collapsed}
      inert={isRevealing}
    >
      <header>
        <h2>{title}</h2>
        {!collapsed && <span className="layer-editor-note">{detail}</span>}
        <IconButton
          icon={collapsed ? expandIcon : collapseIcon}
          iconSize="small"
          label={`${collapsed ? '展开' : '收起'}${title}栏`}
          aria-expanded={!collapsed}
          onClick={() => toggleLayout(island, flag)}
        />
      </header>
      {!collapsed && children}
    </aside>
  )
}

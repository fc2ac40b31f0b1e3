import { Circle, Hand, type LucideIcon, MousePointer2, Square, Type } from 'lucide-react'
import type { StorableNodeType } from '../../document/write-layer-node'

interface DrawingTool {
  /** Also the type of the node that it draws, which a save would leave out if it weren't storable. */
  id: StorableNodeType
  icon: LucideIcon
  label: string
  hint: string
  shortcut: string
}

export const NAVIGATION_TOOLS = [
  { id: 'SELECT', icon: MousePointer2, label: '选择', hint: '选择', shortcut: 'V' },
  { id: 'HAND', icon: Hand, label: '平移', hint: '移动', shortcut: 'H' },
] as const

export const DRAWING_TOOLS = [
  { id: 'TEXT', icon: Type, label: '文字', hint: '文字', shortcut: 'T' },
  { id: 'RECTANGLE', icon: Square, label: '矩形', hint: '矩形', shortcut: 'R' },
  { id: 'ELLIPSE', icon: Circle, label: '圆形', hint: '圆形', shortcut: 'O' },
] as const satisfies readonly DrawingTool[]

export const TOOLS = [...NAVIGATION_TOOLS, ...DRAWING_TOOLS]

import type { ComponentFields } from './component-fields'
import type { ExportSetting } from './export-setting'
import type { GeometryPath } from './geometry-path'
import type { LayoutFields } from './layout-fields'
import type { NodeId } from './node-id'
import type { NodeSource } from './node-source'
import type {
  BlendMode,
  FillPaint,
  LayoutGrid,
  NodeEffect,
  NodeStroke,
  StrokeCap,
  StrokeJoin,
} from './paint'
import type { BoundsRect } from './point'
import type {
  CharacterStyle,
  DerivedTextGlyph,
  StyleRun,
  TextAlignHorizontal,
  TextAlignVertical,
  TextAutoResize,
  TextCase,
  TextDirection,
} from './text-style'
import type { HandleMirroring, VectorNetwork } from './vector-network'

export const SCENE_NODE_TYPES = [
  'CANVAS',
  'FRAME',
  'GROUP',
  'SECTION',
  'COMPONENT',
  'COMPONENT_SET',
  'INSTANCE',
  'BOOLEAN_OPERATION',
  'RECTANGLE',
  'ROUNDED_RECTANGLE',
  'ELLIPSE',
  'LINE',
  'STAR',
  'POLYGON',
  'VECTOR',
  'TEXT',
  'CONNECTOR',
  'SHAPE_WITH_TEXT',
] as const

export type SceneNodeType = (typeof SCENE_NODE_TYPES)[number]

export const CONTAINER_TYPES: ReadonlySet<SceneNodeType> = new Set([
  'CANVAS',
  'FRAME',
  'GROUP',
  'BOOLEAN_OPERATION',
  'SECTION',
  'COMPONENT',
  'COMPONENT_SET',
  'INSTANCE',
])

export function isComponentType(type: SceneNodeType): boolean {
  return type === 'COMPONENT' || type === 'COMPONENT_SET' || type === 'INSTANCE'
}

export type BooleanOperation = 'UNION' | 'SUBTRACT' | 'INTERSECT' | 'EXCLUDE'
export type MaskType = 'ALPHA' | 'VECTOR' | 'LUMINANCE'
export type SharedStyleType = 'FILL' | 'TEXT' | 'EFFECT' | 'GRID'

export interface ArcData {
  /** The angle in radians. */
  startingAngle: number
  /** The angle in radians. */
  endingAngle: number
  /** The inner radius as a fraction of the outer radius. */
  innerRadius: number
}

/** The `pluginId` under which the engine keeps its own data in `pluginData`. */
export const ENGINE_PLUGIN_ID = 'tessaline'

export interface PluginDataEntry {
  pluginId: string
  key: string
  value: string
}

export interface PluginRelaunchEntry {
  pluginId: string
  command: string
  message: string
  isDeleted: boolean
}

/** The unrotated box in the parent's coordinates; rotation and flips apply about its center. */
export interface NodePlacement extends BoundsRect {
  /** The clockwise angle in degrees. */
  rotation: number
  flipX: boolean
  flipY: boolean
}

interface ShapeFields {
  cornerRadius: number
  topLeftRadius: number
  topRightRadius: number
  bottomRightRadius: number
  bottomLeftRadius: number
  /** Whether the four corner radii apply instead of `cornerRadius`. */
  independentCorners: boolean
  cornerSmoothing: number
  pointCount: number
  /** A star's inner radius as a fraction of its outer radius. */
  starInnerRadius: number
  arcData: ArcData | null
  vectorNetwork: VectorNetwork | null
  handleMirroring: HandleMirroring
  fillGeometry: GeometryPath[]
  strokeGeometry: GeometryPath[]
  /** Set only on BOOLEAN_OPERATION nodes. */
  booleanOperation?: BooleanOperation
}

interface PaintFields {
  strokes: NodeStroke[]
  effects: NodeEffect[]
  layoutGrids: LayoutGrid[]
  opacity: number
  blendMode: BlendMode
  isMask: boolean
  maskType: MaskType
  maskIsOutline: boolean
  clipsContent: boolean
  strokeCap: StrokeCap
  strokeJoin: StrokeJoin
  strokeMiterLimit: number
  dashPattern: number[]
  borderTopWeight: number
  borderRightWeight: number
  borderBottomWeight: number
  borderLeftWeight: number
  independentStrokeWeights: boolean
  strokesIncludedInLayout: boolean
}

/** Links to the shared styles of an imported file. Editing a styled field clears its link. */
interface SharedStyleFields {
  fillStyleId: string | null
  strokeStyleId: string | null
  textStyleId: string | null
  effectStyleId: string | null
  gridStyleId: string | null
  /** Set on a node that defines a shared style. */
  sharedStyleType: SharedStyleType | null
}

interface TextFields extends CharacterStyle {
  text: string
  textAlignHorizontal: TextAlignHorizontal
  textAlignVertical: TextAlignVertical
  textAutoResize: TextAutoResize
  /**
   * Set for text that was recognized in an image. Its box is fixed until the text or its style is
   * edited, and then grows in this direction when the lines need it, away from the side on which they
   * are aligned, but never shrinks.
   */
  growthWhenEdited: 'SIDEWAYS' | 'DOWNWARD' | null
  textDirection: TextDirection
  textCase: TextCase
  leadingTrim: 'NONE' | 'CAP_HEIGHT'
  maxLines: number | null
  textTruncation: 'DISABLED' | 'ENDING'
  styleRuns: StyleRun[]
  /** A cached, serialized picture of the laid-out text. */
  textPicture: Uint8Array | null
  figmaDerivedTextGlyphs: DerivedTextGlyph[] | null
}

/**
 * One flat record for every node type; it holds nothing that `structuredClone` rejects.
 * Lists and records in it are replaced whole through `updateNode`, never changed in place.
 */
export interface SceneNode
  extends NodePlacement,
    ShapeFields,
    PaintFields,
    SharedStyleFields,
    TextFields,
    LayoutFields,
    ComponentFields {
  id: NodeId
  type: SceneNodeType
  name: string
  parentId: NodeId | null
  /** The children in drawing order: the last one is topmost. */
  childIds: NodeId[]
  source: NodeSource
  /** An internal node is skipped by the page list, hit tests, drawing and the layer tree. */
  internalOnly: boolean
  visible: boolean
  locked: boolean
  expanded: boolean
  autoRename: boolean
  /** The box that an imported file's own layout computed. */
  figmaDerivedLayout: Partial<BoundsRect> | null
  /** Variable ids by binding key, such as "opacity" or "fills/0/color". */
  boundVariables: Record<string, string>
  /** Mode ids by collection id, for this subtree. */
  variableModes: Record<string, string>
  exportSettings: ExportSetting[]
  pluginData: PluginDataEntry[]
  pluginRelaunchData: PluginRelaunchEntry[]
}

/** A node without its identity and its place in the tree. */
export type NodeFields = Omit<SceneNode, 'id' | 'parentId' | 'childIds'>

export type NodeChanges = Partial<NodeFields>

/** What read-only code needs of a `SceneGraph`. */
export interface NodeLookup {
  getNode(id: NodeId): SceneNode | undefined
}

/** The fills of the node, and those that its regions and style runs have instead. */
export function allFills({ fills, fillGeometry, styleRuns }: SceneNode): FillPaint[] {
  const regionFills = fillGeometry.flatMap((region) => region.fills ?? [])
  return [...fills, ...regionFills, ...styleRuns.flatMap(({ style }) => style.fills ?? [])]
}

export function clipsChildren({ type, clipsContent }: SceneNode): boolean {
  return clipsContent && (type === 'FRAME' || type === 'COMPONENT' || type === 'INSTANCE')
}

/*
 * Works out the layout props of the engine format: position, size, grid placement, flex settings
 * and padding. The flags describe the node and its parent and decide which groups apply. Each
 * group returns a record in which undefined means "default, leave out", and layoutProps flattens
 * them into pairs. The order of the groups is the order of the props in the exported tag.
 */
import type { CounterAxisAlign, PrimaryAxisAlign } from '../../document/records/layout-fields'
import { unless } from '../../document/records/plain-data'
import type { SceneNode } from '../../document/records/scene-node'
import type { JsxProp, PropRecord } from './jsx-syntax'
import { flexAxes, gridTrackListText, type LayoutFlags, paddingValues } from './node-values'
import { ifAbove, presentEntries } from './omit-defaults'

const SIZE_PROPS = { width: 'w', height: 'h' }

const JUSTIFY_VALUES: Partial<Record<PrimaryAxisAlign, string>> = {
  CENTER: 'center',
  MAX: 'end',
  SPACE_BETWEEN: 'between',
}

const ITEMS_VALUES: Partial<Record<CounterAxisAlign, string>> = {
  CENTER: 'center',
  MAX: 'end',
  STRETCH: 'stretch',
}

/**
 * Position is skipped under an auto-layout parent, which places the child itself.
 */
export function layoutProps(node: SceneNode, flags: LayoutFlags): JsxProp[] {
  return [
    flags.parentIsAutoLayout ? {} : positionProps(node),
    sizeProps(node, flags),
    flags.parentIsGrid ? gridPositionProps(node) : {},
    flags.isFlex ? flexLayoutProps(node) : {},
    flags.isAutoLayout ? paddingProps(node) : {},
  ].flatMap(presentEntries)
}

function positionProps({ x, y }: SceneNode): PropRecord {
  return { x: unless(0, x), y: unless(0, y) }
}

function sizeProps(node: SceneNode, flags: LayoutFlags): PropRecord {
  // Undefined entries are removed so that a width filled in later goes to the end. Otherwise its
  // key would keep its early place, and the stretched text would read w, h, grow instead of h,
  // grow, w.
  const props: PropRecord = Object.fromEntries(presentEntries(ownSizeProps(node, flags)))
  if (flags.parentIsAutoLayout) props.grow = ifAbove(0, node.layoutGrow)
  // Stretching acts across the parent's direction: height in a row, width in a column. `??=` lets
  // a size of the node's own win, so a fixed 100 wide row in a column keeps w={100}.
  if (node.layoutAlignSelf === 'STRETCH') {
    if (flags.parentMode === 'HORIZONTAL') props.h ??= 'fill'
    if (flags.parentMode === 'VERTICAL') props.w ??= 'fill'
  }
  return props
}

/**
 * Layout comes before type: a grid or flex node never reaches the text rule or the plain size.
 */
function ownSizeProps(node: SceneNode, flags: LayoutFlags): PropRecord {
  if (flags.isGrid) return gridLayoutProps(node)
  if (flags.isFlex) return flexSizeProps(node)
  if (node.type === 'TEXT') return textSizeProps(node, flags)
  return { w: ifAbove(0, node.width), h: ifAbove(0, node.height) }
}

/**
 * The height is written only with explicit rows. In the nested grid test the outer grid has none
 * and shows just w, while the inner one shows w and h.
 */
function gridLayoutProps(node: SceneNode): PropRecord {
  return {
    grid: true,
    columns: unless('', gridTrackListText(node.gridTemplateColumns)),
    rows: unless('', gridTrackListText(node.gridTemplateRows)),
    w: ifAbove(0, node.width),
    h: node.gridTemplateRows.length > 0 ? ifAbove(0, node.height) : undefined,
    columnGap: ifAbove(0, node.gridColumnGap),
    rowGap: ifAbove(0, node.gridRowGap),
  }
}

function flexSizeProps(node: SceneNode): PropRecord {
  const props: PropRecord = {
    flex: node.layoutMode === 'HORIZONTAL' ? 'row' : 'col',
    dir: node.layoutDirection === 'RTL' ? 'rtl' : undefined,
  }
  for (const { dimension, sizing } of flexAxes(node)) {
    // A hugging axis gets no prop. A fixed one is written even when it is 0, unlike the plain
    // sizes above.
    if (sizing !== 'HUG')
      props[SIZE_PROPS[dimension]] = sizing === 'FILL' ? 'fill' : node[dimension]
  }
  return props
}

function textSizeProps(node: SceneNode, { parentMode }: LayoutFlags): PropRecord {
  // A text that fills its parent's width must not carry a fixed w as well; sizeProps adds w="fill"
  // in a column, or grow in a row.
  const fillsWidth =
    (parentMode === 'VERTICAL' && node.layoutAlignSelf === 'STRETCH') ||
    (parentMode === 'HORIZONTAL' && node.layoutGrow > 0)
  const hasFixedWidth = node.textAutoResize !== 'WIDTH_AND_HEIGHT' && !fillsWidth
  // With the other resize modes the height follows from the content, so it is left out.
  const hasFixedHeight = node.textAutoResize === 'NONE' || node.textAutoResize === 'TRUNCATE'
  return {
    w: hasFixedWidth ? ifAbove(0, node.width) : undefined,
    h: hasFixedHeight ? ifAbove(0, node.height) : undefined,
  }
}

/**
 * Column 2 with a span of 2 gives colStart={2} and colSpan={2}; row 0 and a span of 1 give
 * nothing. A node without a gridPosition gets no placement props.
 */
function gridPositionProps({ gridPosition }: SceneNode): PropRecord {
  return {
    colStart: ifAbove(0, gridPosition?.column),
    rowStart: ifAbove(0, gridPosition?.row),
    colSpan: ifAbove(1, gridPosition?.columnSpan),
    rowSpan: ifAbove(1, gridPosition?.rowSpan),
  }
}

/**
 * rowGap has a meaning only when lines wrap. An alignment without an entry in the tables yields
 * undefined and is omitted.
 */
function flexLayoutProps(node: SceneNode): PropRecord {
  return {
    gap: ifAbove(0, node.itemSpacing),
    ...(node.layoutWrap === 'WRAP' && { wrap: true, rowGap: ifAbove(0, node.counterAxisSpacing) }),
    justify: JUSTIFY_VALUES[node.primaryAxisAlign],
    items: ITEMS_VALUES[node.counterAxisAlign],
  }
}

/**
 * The length of the list tells which sides agree. Paddings of 8, 16, 8, 16 become py={8} px={16},
 * while 8, 0, 4, 0 become pt={8} pb={4}. An empty list leaves the four names undefined, so no prop
 * appears.
 */
function paddingProps(node: SceneNode): PropRecord {
  const values = paddingValues(node)
  if (values.length === 1) return { p: values[0] }
  if (values.length === 2) return { py: values[0], px: values[1] }
  const [pt, pr, pb, pl] = values.map((value) => ifAbove(0, value))
  return { pt, pr, pb, pl }
}

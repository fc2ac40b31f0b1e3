/*
 * Translates a node into a React style object, which the Tailwind export then converts to classes.
 * Layout, visual, effect and text styles are built as separate records and merged in that order. A
 * helper signals "no such property" with undefined, and the merge drops it. Lengths go through the
 * px helpers at the end of the code, so zero sizes and empty lists disappear in the same way.
 */
import { toCssRgb } from '../../document/color/css-color'
import type { CounterAxisAlign, PrimaryAxisAlign } from '../../document/records/layout-fields'
import type { NodeEffect } from '../../document/records/paint'
import { unless } from '../../document/records/plain-data'
import type { NodeLookup, SceneNode } from '../../document/records/scene-node'
import { defaultFontWeight, type TextAlignHorizontal } from '../../document/records/text-style'
import { mainGap } from '../../layout/auto-layout/flow'
import {
  customFontFamily,
  flexAxes,
  isShadow,
  type LayoutFlags,
  layoutFlags,
  paddingValues,
  radiusValues,
  singleSolidFillColor,
  singleVisibleStroke,
} from './node-values'
import { presentEntries } from './omit-defaults'

/** CSS values by camel-case property; an undefined one is left out. */
type StyleRecord = Record<string, string | undefined>

/** The radius that Tailwind calls "full". */
const FULL_RADIUS = 9999

/**
 * An alignment without an entry looks up undefined and adds no property, which leaves the CSS
 * default in force. The same goes for the two tables below.
 */
const JustifyContentValues: Partial<Record<PrimaryAxisAlign, string>> = {
  CENTER: 'center',
  MAX: 'flex-end',
  SPACE_BETWEEN: 'space-between',
}

const AlignItemsValues: Partial<Record<CounterAxisAlign, string>> = {
  CENTER: 'center',
  MAX: 'flex-end',
  STRETCH: 'stretch',
}

const TEXT_ALIGN_VALUES: Partial<Record<TextAlignHorizontal, string>> = {
  CENTER: 'center',
  RIGHT: 'right',
  JUSTIFIED: 'justify',
}

/**
 * A word must start with a letter, an underscore or a non-ASCII character, and may go on with
 * digits and hyphens. "3" fails on its first character, and so does the empty word between two
 * spaces.
 */
const CSS_IDENTIFIER = /^[a-z_\P{ASCII}][\w\-\P{ASCII}]*$/iu

/** The node's CSS as a React style object. Grid tracks and placement are not part of it. */
export function nodeStyleObject(node: SceneNode, graph: NodeLookup): Record<string, string> {
  // When a property occurs twice, Object.fromEntries keeps the last value. With several visible
  // shadows on a shape, the last one sets boxShadow.
  const styles = [
    layoutCss(node, layoutFlags(node, graph)),
    visualCss(node),
    ...node.effects.filter(({ visible }) => visible).map((effect) => effectCss(node, effect)),
    node.type === 'TEXT' ? textStyleEntries(node) : {},
  ]
  return Object.fromEntries(styles.flatMap(presentEntries))
}

/**
 * A growth factor is reduced to whether the child grows: a layoutGrow of 2 still gives flexGrow
 * "1".
 */
function layoutCss(node: SceneNode, flags: LayoutFlags): StyleRecord {
  return {
    ...boxCss(node, flags),
    flexGrow: flags.parentIsAutoLayout && node.layoutGrow > 0 ? '1' : undefined,
    ...(flags.isAutoLayout && paddingStyle(node)),
  }
}

/**
 * A flex frame takes its size from its axes, as they can hug or fill. Other nodes use their plain
 * width and height, except that a grid without explicit rows leaves its height to the content.
 */
function boxCss(node: SceneNode, flags: LayoutFlags): StyleRecord {
  if (flags.isFlex) return { ...flexContainerCss(node), ...flexSizingStyle(node) }
  const width = positivePx(node.width)
  const height = positivePx(node.height)
  if (!flags.isGrid) return { width, height }
  return {
    display: 'grid',
    columnGap: positivePx(node.gridColumnGap),
    rowGap: positivePx(node.gridRowGap),
    width,
    height: node.gridTemplateRows.length > 0 ? height : undefined,
  }
}

function flexContainerCss(node: SceneNode): StyleRecord {
  const wraps = node.layoutWrap === 'WRAP'
  const isColumn = node.layoutMode === 'VERTICAL'
  // mainGap is asked instead of reading itemSpacing directly: the SPACE_BETWEEN column in the
  // tests has an itemSpacing of 8 and still gets no gap class.
  const gap = positivePx(mainGap(node))
  const lineGap = positivePx(node.counterAxisSpacing)
  // CSS names gaps by screen direction, not by flex axis. In a wrapping row the items are
  // separated by columnGap and the lines by rowGap; in a wrapping column the two swap.
  // alignContent is left out for a frame that hugs its lines, since there is no spare room to
  // distribute.
  return {
    display: 'flex',
    flexDirection: isColumn ? 'column' : undefined,
    flexWrap: wraps ? 'wrap' : undefined,
    ...(wraps
      ? { columnGap: isColumn ? lineGap : gap, rowGap: isColumn ? gap : lineGap }
      : { gap }),
    justifyContent: JustifyContentValues[node.primaryAxisAlign],
    alignItems: AlignItemsValues[node.counterAxisAlign],
    alignContent: wraps && node.counterAxisSizing !== 'HUG' ? alignContentValue(node) : undefined,
  }
}

/** Where the lines of a wrapping frame lie. The CSS default would spread them over the frame. */
function alignContentValue({ counterAxisAlign, counterAxisAlignContent }: SceneNode): string {
  // SPACE_BETWEEN for the lines takes precedence over the alignment of the items.
  if (counterAxisAlignContent === 'SPACE_BETWEEN') return 'space-between'
  // Without this case the table would return "stretch", which is the very spreading to be avoided.
  if (counterAxisAlign === 'STRETCH') return 'flex-start'
  return AlignItemsValues[counterAxisAlign] ?? 'flex-start'
}

function flexSizingStyle(node: SceneNode): StyleRecord {
  const style: StyleRecord = {}
  for (const { dimension, sizing } of flexAxes(node)) {
    // A hugging axis gets no size, so the content decides it.
    if (sizing !== 'HUG') style[dimension] = sizing === 'FILL' ? '100%' : pxText(node[dimension])
  }
  return style
}

/**
 * An empty list of paddings makes pxList return undefined, and the property vanishes.
 */
function paddingStyle(node: SceneNode): StyleRecord {
  return { padding: pxList(paddingValues(node)) }
}

function visualCss(node: SceneNode): StyleRecord {
  const isText = node.type === 'TEXT'
  // A border would frame the text's box.
  const stroke = isText ? undefined : singleVisibleStroke(node.strokes)
  // A uniform radius of 9999 or more is written as exactly 9999px, so 12000 and 9999 give the same
  // result. Independent corners are excluded because cornerRadius does not describe them.
  const isFullyRounded = !node.independentCorners && node.cornerRadius >= FULL_RADIUS
  // An ellipse is a box with a 50% radius, whatever its corner fields say. Opacity and rotation
  // keep their full precision here, unlike in the engine props.
  return {
    backgroundColor: isText ? undefined : singleSolidFillColor(node.fills),
    ...(stroke && {
      borderWidth: pxText(stroke.weight),
      borderColor: stroke.color,
      borderStyle: 'solid',
    }),
    borderRadius:
      node.type === 'ELLIPSE' ? '50%' : pxList(isFullyRounded ? [FULL_RADIUS] : radiusValues(node)),
    opacity: node.opacity < 1 ? String(node.opacity) : undefined,
    transform: node.rotation === 0 ? undefined : `rotate(${node.rotation}deg)`,
    overflow: node.clipsContent ? 'hidden' : undefined,
  }
}

/**
 * Text is tested first because its shadow has to follow the glyphs through textShadow; a boxShadow
 * would outline the box. For blurs, a radius of 8 becomes blur(4px).
 */
function effectCss({ type }: SceneNode, effect: NodeEffect): StyleRecord {
  if (type === 'TEXT' && isShadow(effect)) return textShadowCss(effect)
  if (isShadow(effect)) return { boxShadow: boxShadowValue(effect) }
  // CSS takes the standard deviation, which is half the radius.
  const blur = `blur(${pxText(effect.radius / 2)})`
  if (effect.type === 'BACKGROUND_BLUR') return { backdropFilter: blur }
  // Types without a CSS counterpart here, such as NOISE, add an empty record.
  return effect.type === 'LAYER_BLUR' || effect.type === 'FOREGROUND_BLUR' ? { filter: blur } : {}
}

/** CSS has no inner shadow and no spread for text. */
function textShadowCss(effect: NodeEffect): StyleRecord {
  // Setting spread to 0 makes boxShadowValue leave out the fourth length, which textShadow does
  // not accept.
  return effect.type === 'DROP_SHADOW'
    ? { textShadow: boxShadowValue({ ...effect, spread: 0 }) }
    : {}
}

function boxShadowValue({ type, offset, radius, spread, color }: NodeEffect): string {
  // Offsets -1 and 2, radius 6 and spread 3 give "-1px 2px 6px 3px". A spread of 0 is the CSS
  // default and is dropped.
  const lengths = pxList([offset.x, offset.y, radius, ...(spread === 0 ? [] : [spread])])
  return `${type === 'INNER_SHADOW' ? 'inset ' : ''}${lengths} ${toCssRgb(color)}`
}

/**
 * The font size is written even when it is the default, as the browser's own size may differ. The
 * weight becomes a string because style records hold only strings.
 */
function textStyleEntries(node: SceneNode): StyleRecord {
  const family = customFontFamily(node)
  return {
    fontSize: pxText(node.fontSize),
    fontFamily: family && fontFamilyValue(family),
    fontWeight: unless(defaultFontWeight, node.fontWeight)?.toString(),
    textAlign: TEXT_ALIGN_VALUES[node.textAlignHorizontal],
    color: singleSolidFillColor(node.fills),
  }
}

/** CSS reads a family without quotes only if each word is an identifier, unlike "Source Sans 3". */
function fontFamilyValue(family: string): string {
  if (family.split(' ').every((word) => CSS_IDENTIFIER.test(word))) return family
  // Quotes and backslashes get a backslash, otherwise a quote in the family name would end the CSS
  // string early.
  return `'${family.replace(/['\\]/g, '\\$&')}'`
}

function pxText(length: number): string {
  return `${length}px`
}

/**
 * 0 and negative lengths give undefined, so a node without a size gets no width or height.
 */
function positivePx(length: number): string | undefined {
  return length > 0 ? pxText(length) : undefined
}

/**
 * The lengths 8 and 16 give "8px 16px". An empty list gives undefined and not "", so that
 * presentEntries leaves the property out.
 */
function pxList(lengths: readonly number[]): string | undefined {
  return lengths.length > 0 ? lengths.map(pxText).join(' ') : undefined
}

import initialize, {
  type AvailableSpace,
  type Dimension,
  type Size,
  Style,
  TaffyTree,
} from 'taffy-layout/wasm'
import type { BoundsRect } from '../../document/records/point'
import type { LayoutItem, MeasureText } from './layout-item'

async function instantiate(): Promise<{ memory: WebAssembly.Memory }> {
  // The package's own loader imports "fs", so only Node uses it.
  if (import.meta.env.SSR) return (await import('taffy-layout')).loadTaffy()
  return initialize()
}

// Top-level await keeps every layout call synchronous. It also holds back each importing module:
// import this one statically only from chunks that are loaded on demand.
export const { memory: layoutMemory } = await instantiate()

/** The boxes of an item and its children, each in its parent's coordinates. */
export interface ComputedBox extends BoundsRect {
  children: ComputedBox[]
}

interface TreeNode {
  handle: bigint
  children: TreeNode[]
}

const UNCONSTRAINED: Size<AvailableSpace> = { width: 'max-content', height: 'max-content' }
const NO_SIZE = { width: 0, height: 0 }

/** Runs the library on a tree of items. Nothing of it stays in WebAssembly memory. */
export function computeBoxes(root: LayoutItem): ComputedBox {
  const tree = new TaffyTree()
  try {
    tree.disableRounding()
    const measurers = new Map<bigint, MeasureText>()
    const rootNode = addItem(tree, root, measurers)
    if (measurers.size > 0) computeWithMeasurers(tree, rootNode.handle, measurers)
    else tree.computeLayout(rootNode.handle, UNCONSTRAINED)
    return readBox(tree, rootNode)
  } finally {
    tree.free()
  }
}

function addItem(tree: TaffyTree, item: LayoutItem, measurers: Map<bigint, MeasureText>): TreeNode {
  const children = item.children?.map((child) => addItem(tree, child, measurers)) ?? []
  const style = new Style()
  try {
    // The CSS defaults would shrink fixed children and give filling frames a content-based minimum.
    style.flexShrink = 0
    style.minWidth = 0
    style.minHeight = 0
    // The setters are several times faster than the constructor's argument.
    Object.assign(style, item.style)
    // A hugging parent would make room for a fixed length above the maximum.
    if (exceeds(item.style.width, item.style.maxWidth)) style.width = style.maxWidth
    if (exceeds(item.style.height, item.style.maxHeight)) style.height = style.maxHeight
    const handle = tree.newLeaf(style)
    for (const child of children) tree.addChild(handle, child.handle)
    if (item.measure) measurers.set(handle, item.measure)
    return { handle, children }
  } finally {
    style.free()
  }
}

function exceeds(length?: Dimension, limit?: Dimension): boolean {
  return typeof length === 'number' && typeof limit === 'number' && length > limit
}

function computeWithMeasurers(
  tree: TaffyTree,
  root: bigint,
  measurers: ReadonlyMap<bigint, MeasureText>,
): void {
  const errors: unknown[] = []
  const guesses: { handle: bigint; height: number }[] = []
  const settledWidths = new Map<bigint, number>()
  const heightAt = (handle: bigint, width: number) => measurers.get(handle)?.(width).height
  const compute = () =>
    tree.computeLayoutWithMeasure(
      root,
      UNCONSTRAINED,
      (known, available, handle, _context, style) => {
        style.free()
        const offeredWidth = typeof available.width === 'number' ? available.width : undefined
        try {
          const size = measurers.get(handle)?.(known.width, offeredWidth) ?? NO_SIZE
          guesses.push({ handle, height: size.height })
          const settledWidth = settledWidths.get(handle)
          if (settledWidth === undefined) return size
          return { width: size.width, height: heightAt(handle, settledWidth) ?? size.height }
        } catch (error) {
          // The library would swallow the error and lay the text out with a size of 0.
          errors.push(error)
          return NO_SIZE
        }
      },
    )
  compute()
  if (errors.length > 0) throw errors[0]
  // The library can take a text's height before it stretches the text to another width.
  for (const { handle, height } of guesses) {
    if (settledWidths.has(handle)) continue
    const layout = tree.getLayout(handle)
    const { width } = layout
    layout.free()
    if (heightAt(handle, width) === height) continue
    settledWidths.set(handle, width)
    tree.markDirty(handle)
  }
  if (settledWidths.size === 0) return
  compute()
  if (errors.length > 0) throw errors[0]
}

function readBox(tree: TaffyTree, { handle, children }: TreeNode): ComputedBox {
  const layout = tree.getLayout(handle)
  const { x, y, width, height } = layout
  layout.free()
  return { x, y, width, height, children: children.map((child) => readBox(tree, child)) }
}

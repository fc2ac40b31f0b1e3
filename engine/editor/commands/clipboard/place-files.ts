/*
 * Turns dropped or picked files into nodes, laid out in one centered row and undone in one step.
 * The slow part comes first: the files are read in parallel, and each usable one yields its size
 * and a function that creates its node later. The row can therefore be measured before the first
 * node exists. The graph is changed only after the last await, so creation, rollback on an error
 * and the history entry run without other code in between.
 */
import { transparentBlack } from '../../../document/records/color'
import type { NodeId } from '../../../document/records/node-id'
import { solidFill } from '../../../document/records/paint'
import type { LocalPoint, Size } from '../../../document/records/point'
import { convertToPng } from '../../../render/paint/convert-to-png'
import { decodeImage } from '../../../render/paint/decode-image'
import { parseSvg } from '../../../render/svg/import/parse-svg'
import { createSvgFrame } from '../../../render/svg/import/svg-nodes'
import type { EditorCommandContext } from '../../command-context'
import { finishEdits } from '../history/finish-edits'
import { commitReplacement } from '../history/replacement-entry'
import { storeImage } from './images'
import { pasteTargetId, pointInTarget } from './paste-target'

const RASTER_TYPES = new Set(['image/png', 'image/jpeg', 'image/webp', 'image/gif', 'image/avif'])
const SVG_EXTENSION = /\.svg$/i
/**
 * Limits the size of the node in the document. The stored image bytes keep their full resolution.
 */
const MAX_RASTER_SIDE = 4096
const ITEM_GAP = 20

/** A file that was read and is ready to become a node. */
interface PlacedItem extends Size {
  /** Null leaves the item's place in the row empty. */
  create(parentId: NodeId, origin: LocalPoint): NodeId | null
}

/** Places the files in a row centered on a page point. Files that can't be read are skipped. */
export async function placeFiles(
  context: EditorCommandContext,
  files: Iterable<File>,
  x: number,
  y: number,
): Promise<void> {
  // The results keep the order of the files, whichever is read first. One bad file can't reject
  // the whole batch, because `readPlacedFile` turns its errors into null.
  const results = await Promise.all([...files].map((file) => readPlacedFile(context, file)))
  const items = results.filter((item) => item !== null)
  if (items.length === 0) return
  // Comes after the reading, since the user may have started another edit in the meantime. The
  // target below is looked up this late for the same reason.
  finishEdits(context)
  const parentId = pasteTargetId(context, { x, y })
  const addedIds = createRow(
    context,
    items,
    parentId,
    pointInTarget(context.graph, parentId, { x, y }),
  )
  // Items can pass the reading and still create nothing. No history entry is made then.
  if (addedIds.length === 0) return
  commitReplacement(context, {
    label: 'Place files',
    addedIds,
    layoutId: context.state.currentPageId,
  })
  context.requestRender()
}

/** Like `placeFiles`, for the raster images among the files. */
export function placeImageFiles(
  context: EditorCommandContext,
  files: Iterable<File>,
  x: number,
  y: number,
): Promise<void> {
  return placeFiles(context, [...files].filter(isRasterFile), x, y)
}

function isRasterFile({ type }: File): boolean {
  return RASTER_TYPES.has(type)
}

function isSvgFile({ type, name }: File): boolean {
  // The name counts only when the file has no type: "logo.SVG" without a type is accepted, while
  // "logo.svg" with type text/plain is not.
  return type === 'image/svg+xml' || (type === '' && SVG_EXTENSION.test(name))
}

async function readPlacedFile(
  context: EditorCommandContext,
  file: File,
): Promise<PlacedItem | null> {
  try {
    // The `await` in these returns matters: without it a rejected read would bypass the catch and
    // fail the whole batch.
    if (isSvgFile(file)) return await readSvgFile(context, file)
    return isRasterFile(file) ? await readRasterFile(context, file) : null
  } catch {
    // A file that is damaged, or was deleted after it was picked, must not block the other files.
    return null
  }
}

async function readSvgFile(context: EditorCommandContext, file: File): Promise<PlacedItem | null> {
  const svg = parseSvg(await file.text())
  if (!svg) return null
  // A file named just ".svg" would leave an empty name, so it becomes "SVG".
  const name = file.name.replace(SVG_EXTENSION, '') || 'SVG'
  return {
    width: svg.width,
    height: svg.height,
    create: (parentId, origin) =>
      createSvgFrame(context.graph, parentId, svg, { name, ...origin })?.id ?? null,
  }
}

async function readRasterFile(
  context: EditorCommandContext,
  file: File,
): Promise<PlacedItem | null> {
  const library = context.getGraphicsLibrary()
  // Raster images can't be decoded before the graphics library is loaded, so they are skipped. SVG
  // files don't need it.
  if (!library) return null
  let bytes = new Uint8Array(await file.arrayBuffer())
  let image = decodeImage(library, bytes)
  // The fallback for images that the library can't decode itself. `bytes` is replaced too, so that
  // the document stores data that the library has decoded.
  if (!image) {
    bytes = await convertToPng(file)
    image = decodeImage(library, bytes)
  }
  if (!image) return null
  const size = limitSize(image.width(), image.height())
  // Only the size was needed. The node refers to the encoded bytes, not to this decoded image.
  image.delete()
  return {
    ...size,
    // The image is stored only when its node is created. `type` must follow the spread, as it
    // replaces the type that `solidFill` sets.
    create: (parentId, origin) =>
      context.graph.createNode('RECTANGLE', parentId, {
        ...origin,
        ...size,
        name: file.name.replace(/\.[^.]+$/, ''),
        fills: [
          {
            ...solidFill(transparentBlack),
            type: 'IMAGE',
            imageHash: storeImage(context, bytes),
            imageScaleMode: 'FILL',
          },
        ],
      }).id,
  }
}

function limitSize(width: number, height: number): Size {
  // Both sides share one factor, which keeps the proportions, and the 1 prevents enlarging. 8192 x
  // 2048 gives min(1, 0.5, 2) = 0.5, so 4096 x 1024.
  const scale = Math.min(1, MAX_RASTER_SIDE / width, MAX_RASTER_SIDE / height)
  // A very thin image could round to zero: 10000 x 1 has the factor 0.4096, and its height stays
  // 1.
  const scaled = (side: number) => Math.max(1, Math.round(side * scale))
  return { width: scaled(width), height: scaled(height) }
}

/** Creates all items, or none when one of them throws. */
function createRow(
  { graph }: EditorCommandContext,
  items: readonly PlacedItem[],
  parentId: NodeId,
  center: LocalPoint,
): NodeId[] {
  // Starting at minus one gap cancels the gap after the last item: widths 40, 10 and 40 give 130.
  const rowWidth = items.reduce((sum, { width }) => sum + width + ITEM_GAP, -ITEM_GAP)
  // The tallest item is centered on the point and the others share its top edge. `items` must not
  // be empty, or the maximum would be -Infinity.
  const y = center.y - Math.max(...items.map(({ height }) => height)) / 2
  let x = center.x - rowWidth / 2
  // New nodes go to the end of the parent's children, so everything from this index on belongs to
  // this call.
  const siblingCount = graph.getChildren(parentId).length
  const ids: NodeId[] = []
  try {
    for (const item of items) {
      const id = item.create(parentId, { x, y })
      if (id !== null) ids.push(id)
      // Moves on even when nothing was created, which leaves the gap that `PlacedItem` promises.
      x += item.width + ITEM_GAP
    }
  } catch (error) {
    // `ids` may be incomplete: the failing item may have created a node before it threw.
    for (const { id } of graph.getChildren(parentId).slice(siblingCount).reverse())
      graph.deleteNode(id)
    throw error
  }
  return ids
}

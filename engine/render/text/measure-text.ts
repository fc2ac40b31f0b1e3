import type { Paragraph } from 'canvaskit-wasm'
import type { Size } from '../../document/records/point'
import type { SceneNode } from '../../document/records/scene-node'
import { wrapsInLayout } from '../../document/text/wraps-in-layout'
import { deleteAfter } from '../library/deletion'
import { recordPicture } from '../library/record-picture'
import { nodeFontReadiness } from './font-readiness'
import { AS_DRAWN, buildParagraph, layoutWidth, UNBOUNDED_SIZE } from './paragraph/build-paragraph'
import type { TextResources } from './text-resources'

/** The size of the node's text, rounded up. Null for empty text and while its fonts are loading. */
export function measureTextNode(
  resources: TextResources,
  node: SceneNode,
  maxWidth?: number | null,
): Size | null {
  if (!canShape(resources, node)) return null
  const shaped = resources.shapingCache.get(node)
  const width = layoutWidth(node, maxWidth)
  if (shaped.measurement?.layoutWidth !== width) {
    const size = deleteAfter(buildParagraph(resources, node, undefined, AS_DRAWN), (paragraph) => {
      paragraph.layout(width)
      return paragraphSize(paragraph)
    })
    shaped.measurement = { layoutWidth: width, size }
  }
  return { ...shaped.measurement.size }
}

/** The longest line and the height, rounded up. */
function paragraphSize(paragraph: Paragraph): Size {
  return {
    // Without any glyph the library reports the most negative float.
    width: Math.max(0, Math.ceil(paragraph.getLongestLine())),
    height: Math.ceil(paragraph.getHeight()),
  }
}

/** The node's text in black as a serialized picture, for its `textPicture` field. */
export function buildTextPicture(resources: TextResources, node: SceneNode): Uint8Array | null {
  if (!canShape(resources, node)) return null
  const bounds = [0, 0, node.width || UNBOUNDED_SIZE, node.height || UNBOUNDED_SIZE]
  const picture = recordPicture(resources.graphicsLibrary, bounds, (canvas) =>
    deleteAfter(buildParagraph(resources, node), (paragraph) =>
      canvas.drawParagraph(paragraph, 0, 0),
    ),
  )
  return deleteAfter(picture, () => picture.serialize())
}

function canShape(resources: TextResources, node: SceneNode): boolean {
  return (
    resources.fontsLoaded &&
    node.type === 'TEXT' &&
    node.text !== '' &&
    nodeFontReadiness(resources, node) !== 'pending'
  )
}

/** The node's size with its auto-sized sides taken from the paragraph. */
export function fittedSize(node: SceneNode, paragraph: Paragraph): Size {
  const { width, height, textAutoResize } = node
  const measured = paragraphSize(paragraph)
  const fitsWidth = textAutoResize === 'WIDTH_AND_HEIGHT'
  const fitsHeight = fitsWidth || textAutoResize === 'HEIGHT'
  return {
    width: (fitsWidth && !wrapsInLayout(node) && measured.width) || width,
    height: (fitsHeight && measured.height) || height,
  }
}

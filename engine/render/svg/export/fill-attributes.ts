import { bytesToBase64 } from '../../../document/records/base64'
import type { FillPaint } from '../../../document/records/paint'
import type { SceneNode } from '../../../document/records/scene-node'
import { opacityValue, solidFillAttributes } from './color-attributes'
import { define, type ExportContext } from './export-context'
import { defineGradient } from './gradient-definition'
import { type Attributes, element } from './svg-element'

export const NO_FILL: Attributes = { fill: 'none' }

/** The attributes of each visible fill that SVG can express; adds the definitions that they need. */
export function fillAttributeList(
  context: ExportContext,
  node: SceneNode,
  fills: readonly FillPaint[],
): Attributes[] {
  return fills.flatMap<Attributes>((fill) => {
    if (!fill.visible) return []
    if (fill.type === 'SOLID') return solidFillAttributes(context, fill)
    const defineServer = fill.type === 'IMAGE' ? defineImagePattern : defineGradient
    const url = defineServer(context, node, fill, outlineSpansBox(node))
    return url ? { fill: url, 'fill-opacity': opacityValue(fill.opacity) } : []
  })
}

/**
 * Paints are laid out in the node's box, but "objectBoundingBox" units refer to the bounds of the
 * element that is drawn: they fit only where the two are the same.
 */
function outlineSpansBox({ type, arcData }: SceneNode): boolean {
  if (type === 'ELLIPSE') return !arcData
  return type !== 'STAR' && type !== 'POLYGON' && type !== 'VECTOR' && type !== 'TEXT'
}

function defineImagePattern(
  context: ExportContext,
  { width, height }: SceneNode,
  { imageHash, imageScaleMode }: FillPaint,
  inBoxUnits: boolean,
): string | null {
  const bytes = imageHash && context.graph.images.get(imageHash)
  if (!bytes) return null
  const tile = inBoxUnits
    ? { patternUnits: 'objectBoundingBox', width: 1, height: 1 }
    : { patternUnits: 'userSpaceOnUse', width, height }
  const image = element('image', {
    href: `data:${imageMimeType(bytes)};base64,${bytesToBase64(bytes)}`,
    width,
    height,
    preserveAspectRatio: imageScaleMode === 'FIT' ? 'xMidYMid meet' : 'xMidYMid slice',
  })
  return define(context, 'img', (id) => element('pattern', { id, ...tile }, [image]))
}

function imageMimeType([first, second]: Uint8Array): string {
  if (first === 0xff && second === 0xd8) return 'image/jpeg'
  // "RI" of "RIFF".
  return first === 0x52 && second === 0x49 ? 'image/webp' : 'image/png'
}

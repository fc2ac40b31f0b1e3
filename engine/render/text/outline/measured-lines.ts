import { layoutWithLines, prepareWithSegments } from '@chenglou/pretext'
import type { SceneNode } from '../../../document/records/scene-node'
import { fontManager } from '../../../fonts/font-manager'
import { NOMINAL_LINE_HEIGHT } from '../paragraph/paragraph-style'

/** The node's line height when no shaped line is available. */
export function nominalLineHeight({ lineHeight, fontSize }: SceneNode): number {
  return lineHeight ?? Math.ceil(NOMINAL_LINE_HEIGHT * fontSize)
}

/** The offsets at which the browser's measurement wraps `text` to the node's width, or null. */
export function measuredLineBreaks(text: string, node: SceneNode): number[] | null {
  fontManager.addToDocumentFonts(node.fontFamily)
  try {
    // The family is quoted: a 2D canvas ignores a font whose family is not a valid CSS identifier.
    const font = `${node.fontSize}px ${JSON.stringify(node.fontFamily)}`
    const prepared = prepareWithSegments(text, font, { whiteSpace: 'pre-wrap' })
    const { lines } = layoutWithLines(prepared, node.width, nominalLineHeight(node))
    let end = 0
    return lines.slice(0, -1).map((line) => {
      end += line.text.length
      if (text[end] === '\n') end++
      return end
    })
  } catch {
    // The library measures with a 2D canvas and throws where there is none.
    return null
  }
}

/*
 * Converts a text node's placed glyphs into one vector path and keeps it in the shaping cache. The
 * glyphs come from the shaped paragraph when there is a font provider, otherwise from the layout
 * by advances. One entry point lends out the cached path and the other returns a copy, so that a
 * caller deleting its path leaves the cached one intact.
 */
import type { Path, PathBuilder } from 'canvaskit-wasm'
import type { SceneNode } from '../../../document/records/scene-node'
import { buildPath } from '../../paths/path-sink'
import type { TextResources } from '../text-resources'
import { layoutTextGlyphs } from './layout-text-glyphs'
import type { PlacedGlyph } from './placed-glyph'
import { shapedGlyphs } from './shaped-glyphs'

/** The outlines of the node's glyphs, where they are drawn. The caller deletes the path. */
export function textOutlinePath(resources: TextResources, node: SceneNode): Path | null {
  return cachedTextOutline(resources, node)?.copy() ?? null
}

/** Like `textOutlinePath`, but the path belongs to the shaping cache and is for immediate use. */
export function cachedTextOutline(resources: TextResources, node: SceneNode): Path | null {
  if (node.type !== 'TEXT' || !node.text) return null
  const shaped = resources.shapingCache.get(node)
  // Undefined means not tried yet, while null records that no outline could be made and is not
  // retried for the same entry.
  if (shaped.outline === undefined) {
    const glyphs = resources.fontProvider
      ? shapedGlyphs(resources, node)
      : layoutTextGlyphs(node)?.glyphs
    shaped.outline = glyphs
      ? buildPath(resources.graphicsLibrary, (builder) => {
          for (const glyph of glyphs) addGlyph(builder, glyph)
        })
      : null
  }
  return shaped.outline
}

function addGlyph(builder: PathBuilder, { commands, x, y, skew = 0 }: PlacedGlyph): void {
  // Above the baseline dy is negative, so a skew of -0.25 moves a point at dy -8 to the right by
  // 2. Control points are sheared as well, which keeps curves in step with their end points.
  const place = (dx: number, dy: number) => [x + dx + skew * dy, y + dy] as const
  for (const command of commands) {
    switch (command.type) {
      case 'M':
        builder.moveTo(...place(command.x, command.y))
        break
      case 'L':
        builder.lineTo(...place(command.x, command.y))
        break
      case 'Q':
        builder.quadTo(...place(command.x1, command.y1), ...place(command.x, command.y))
        break
      case 'C':
        builder.cubicTo(
          ...place(command.x1, command.y1),
          ...place(command.x2, command.y2),
          ...place(command.x, command.y),
        )
        break
      case 'Z':
        builder.close()
    }
  }
}

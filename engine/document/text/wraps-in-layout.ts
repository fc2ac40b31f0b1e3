import type { SceneNode } from '../records/scene-node'

/**
 * Whether a text of automatic width wraps at the width that auto layout gives it. That depends only
 * on the text's own fields: any other such text stays on one line.
 */
export function wrapsInLayout(text: SceneNode): boolean {
  const { textAutoResize, layoutGrow, layoutAlignSelf, maxWidth, figmaDerivedLayout } = text
  // An imported box may be a fraction too narrow for our shaping.
  if (textAutoResize !== 'WIDTH_AND_HEIGHT' || figmaDerivedLayout) return false
  return layoutGrow > 0 || layoutAlignSelf === 'STRETCH' || maxWidth !== null
}

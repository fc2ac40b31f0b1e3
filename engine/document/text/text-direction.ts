import type { SceneNode } from '../records/scene-node'

/** The first letter; group 1 is set if its script is written from right to left. */
const STRONG_CHARACTER =
  /([\p{sc=Arabic}\p{sc=Hebrew}\p{sc=Syriac}\p{sc=Thaana}\p{sc=Nko}\p{sc=Adlam}])|\p{L}/u

export function resolveTextDirection(
  node: Pick<SceneNode, 'text' | 'textDirection'>,
): 'LTR' | 'RTL' {
  if (node.textDirection !== 'AUTO') return node.textDirection
  return STRONG_CHARACTER.exec(node.text)?.[1] ? 'RTL' : 'LTR'
}

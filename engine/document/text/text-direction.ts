import type { SceneNode } from '../records/scene-node'

/** The first character of a script with a direction; group 1 is set for a right-to-left one. */
const STRONG_CHARACTER =
  /([\p{sc=Arabic}\p{sc=Hebrew}\p{sc=Syriac}\p{sc=Thaana}\p{sc=Nko}\p{sc=Adlam}])|[\p{sc=Latin}\p{sc=Cyrillic}\p{sc=Greek}]/u

export function resolveTextDirection(
  node: Pick<SceneNode, 'text' | 'textDirection'>,
): 'LTR' | 'RTL' {
  if (node.textDirection !== 'AUTO') return node.textDirection
  return STRONG_CHARACTER.exec(node.text)?.[1] ? 'RTL' : 'LTR'
}

import type { SceneNode } from '../../../document/records/scene-node'

// Position keys use the printable ASCII characters, "!" to "~".
const FIRST_DIGIT = 33
const DIGIT_COUNT = 94

export function fractionalPosition(index: number): string {
  const last = String.fromCharCode(FIRST_DIGIT + (index % DIGIT_COUNT))
  return '~'.repeat(Math.floor(index / DIGIT_COUNT)) + last
}

/** Imported siblings keep their keys as long as the keys still sort them in this order. */
export function siblingPositions(siblings: readonly SceneNode[]): string[] {
  const keys = siblings.map((node, index) => node.source.orderKey ?? fractionalPosition(index))
  const isAscending = keys.every((key, index) => index === 0 || keys[index - 1]! < key)
  return isAscending ? keys : siblings.map((_, index) => fractionalPosition(index))
}

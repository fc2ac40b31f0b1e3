/** Where two versions of a text differ: from `start` to an end in each of them. */
export function changedRange(before: string, after: string) {
  const start = commonLength([...before], [...after])
  const suffix = commonLength([...before.slice(start)].reverse(), [...after.slice(start)].reverse())
  return { start, endBefore: before.length - suffix, endAfter: after.length - suffix }
}

/** The length of the common prefix in UTF-16 code units. It never splits a surrogate pair. */
function commonLength(a: string[], b: string[]): number {
  const mismatch = a.findIndex((character, index) => character !== b[index])
  return (mismatch < 0 ? a : a.slice(0, mismatch)).join('').length
}

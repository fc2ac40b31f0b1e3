/** Layout and drawing recurse into a tree, and overflow the stack at about twice this depth. */
const MAX_DEPTH = 256

/** Throws for a pasted or imported layer that lies inside too many others. */
export function checkNestingDepth(depth: number): void {
  if (depth > MAX_DEPTH) throw new Error('The layers are nested too deeply')
}

const MAX_VISITED_ELEMENTS = 100_000
const MAX_DEPTH = 1000
// References and inheritance may expand a file to this multiple of its length, plus the allowance.
const MAX_EXPANSION = 4
const ALLOWANCE_CHARACTERS = 2_000_000

export class SvgTooComplexError extends Error {}

/** Bounds the work of one import: through references, a small file can multiply without limit. */
export class ImportBudget {
  private elements = MAX_VISITED_ELEMENTS
  private characters: number

  constructor(fileLength: number) {
    this.characters = fileLength * MAX_EXPANSION + ALLOWANCE_CHARACTERS
  }

  visitElement(depth: number): void {
    if (--this.elements < 0) throw new SvgTooComplexError('The SVG has too many elements')
    if (depth > MAX_DEPTH) throw new SvgTooComplexError('The SVG is nested too deeply')
  }

  spend(characters: number): void {
    this.characters -= characters
    if (this.characters < 0) throw new SvgTooComplexError('The SVG expands to too much data')
  }
}

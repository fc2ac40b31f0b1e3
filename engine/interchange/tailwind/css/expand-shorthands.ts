/*
 * Replaces CSS shorthands with their longhands in place, so the order of the declarations is kept.
 * An expander returns undefined for a property or value it does not handle, and the first one to
 * return a list wins. A declaration that none of them takes passes through unchanged.
 */
import type { CssDeclaration } from './declaration'
import {
  expandBackground,
  expandBorderSide,
  expandColumnRule,
  expandFont,
  expandListStyleShorthand,
  expandOutline,
  expandTextDecoration,
  expandTransition,
} from './keyword-shorthands'
import {
  expandFourSides,
  expandGapShorthand,
  expandOverflowShorthand,
  expandPlaceShorthand,
  expandSizeShorthand,
  expandTwoValueShorthand,
} from './positional-shorthands'

/** Expands shorthands by one level: the "border-width" from "border" is not split into sides. */
export function expandShorthands(declarations: readonly CssDeclaration[]): CssDeclaration[] {
  // The expanders claim different property names, so their order in this chain does not change the
  // result.
  return declarations.flatMap(
    (declaration) =>
      expandOverflowShorthand(declaration) ??
      expandGapShorthand(declaration) ??
      expandPlaceShorthand(declaration) ??
      expandTwoValueShorthand(declaration) ??
      expandListStyleShorthand(declaration) ??
      expandOutline(declaration) ??
      expandTextDecoration(declaration) ??
      expandTransition(declaration) ??
      expandBorderSide(declaration) ??
      expandColumnRule(declaration) ??
      expandSizeShorthand(declaration) ??
      expandFont(declaration) ??
      expandBackground(declaration) ??
      expandFourSides(declaration) ??
      declaration,
  )
}

/*
 * Finds the named class of a box shadow or of a drop-shadow argument by comparing its whole text
 * with a fixed list.
 */
import type { CssDeclaration } from '../css/declaration'
import { collapseWhitespace } from '../css/value-syntax'

/**
 * A key must equal the collapsed text exactly: "0px" instead of "0", or layers in another order,
 * finds no class.
 */
const BoxShadowClasses = new Map([
  ['0 1px 2px 0 rgb(0 0 0 / 0.05)', 'shadow-xs'],
  ['0 1px 3px 0 rgb(0 0 0 / 0.1), 0 1px 2px -1px rgb(0 0 0 / 0.1)', 'shadow-sm'],
  ['0 4px 6px -1px rgb(0 0 0 / 0.1), 0 2px 4px -2px rgb(0 0 0 / 0.1)', 'shadow-md'],
  ['0 10px 15px -3px rgb(0 0 0 / 0.1), 0 4px 6px -4px rgb(0 0 0 / 0.1)', 'shadow-lg'],
  ['0 20px 25px -5px rgb(0 0 0 / 0.1), 0 8px 10px -6px rgb(0 0 0 / 0.1)', 'shadow-xl'],
  ['0 25px 50px -12px rgb(0 0 0 / 0.25)', 'shadow-2xl'],
  ['inset 0 2px 4px 0 rgb(0 0 0 / 0.05)', 'shadow-inner'],
])

const DropShadowClasses = new Map([
  ['0 1px 1px rgb(0 0 0 / 0.05)', 'drop-shadow-xs'],
  ['0 1px 2px rgb(0 0 0 / 0.15)', 'drop-shadow-sm'],
  ['0 3px 3px rgb(0 0 0 / 0.12)', 'drop-shadow-md'],
  ['0 4px 4px rgb(0 0 0 / 0.15)', 'drop-shadow-lg'],
  ['0 9px 7px rgb(0 0 0 / 0.1)', 'drop-shadow-xl'],
  ['0 25px 25px rgb(0 0 0 / 0.15)', 'drop-shadow-2xl'],
])

export function boxShadowClass({ property, value }: CssDeclaration): string | undefined {
  return property === 'box-shadow' ? BoxShadowClasses.get(collapseWhitespace(value)) : undefined
}

/**
 * Takes what stands between the brackets of the function, without its name. There is no property
 * to check here, so that is up to the caller.
 */
export function dropShadowClass(argument: string): string | undefined {
  return DropShadowClasses.get(collapseWhitespace(argument))
}

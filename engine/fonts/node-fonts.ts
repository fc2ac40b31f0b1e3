import { subtreeNodes } from '../document/graph/traversal'
import type { NodeLookup, SceneNode } from '../document/records/scene-node'
import {
  type CharacterStyle,
  defaultFontFamily,
  defaultFontSize,
  type RunStyle,
} from '../document/records/text-style'
import { styleNameForWeight } from '../document/text/font-style-name'
import { applyTextCase } from '../document/text/text-case'
import { type FontKey, faceKey } from './face'

export interface TextCoverage {
  /** The distinct characters of all text, as displayed. */
  characters: string
  /** Every node visited, of any type. */
  nodes: SceneNode[]
}

/** The node's character style with a run's overrides and the defaults applied. */
export function resolveCharacterStyle(node: CharacterStyle, run: RunStyle = {}): CharacterStyle {
  return {
    fontFamily: run.fontFamily || node.fontFamily || defaultFontFamily,
    fontWeight: run.fontWeight ?? node.fontWeight,
    italic: run.italic ?? node.italic,
    fontSize: run.fontSize || node.fontSize || defaultFontSize,
    letterSpacing: run.letterSpacing ?? node.letterSpacing,
    // Null in a run means automatic and overrides the node's line height.
    lineHeight: run.lineHeight === undefined ? node.lineHeight : run.lineHeight,
    textDecoration: run.textDecoration ?? node.textDecoration,
    textDecorationStyle: run.textDecorationStyle ?? node.textDecorationStyle,
    textDecorationThickness: run.textDecorationThickness ?? node.textDecorationThickness,
    textDecorationSkipInk: run.textDecorationSkipInk ?? node.textDecorationSkipInk,
    textUnderlineOffset: run.textUnderlineOffset ?? node.textUnderlineOffset,
    textDecorationFills: run.textDecorationFills ?? node.textDecorationFills,
    fills: run.fills ?? node.fills,
    fontVariations: run.fontVariations ?? node.fontVariations,
    fontFeatures: run.fontFeatures ?? node.fontFeatures,
    textLanguage: run.textLanguage ?? node.textLanguage,
  }
}

/** The style of the character at a UTF-16 offset. */
export function characterStyleAt(node: SceneNode, offset: number): CharacterStyle {
  const run = node.styleRuns.find(({ start, length }) => start <= offset && offset < start + length)
  return resolveCharacterStyle(node, run?.style)
}

export function fontKeyOf(style: CharacterStyle): FontKey {
  return [style.fontFamily, styleNameForWeight(style.fontWeight, style.italic)]
}

/** The distinct faces that a text node and its style runs ask for. */
export function nodeFontKeys(node: SceneNode): FontKey[] {
  const base = fontKeyOf(resolveCharacterStyle(node))
  if (node.styleRuns.length === 0) return [base]
  const runs = node.styleRuns.map((run) => fontKeyOf(resolveCharacterStyle(node, run.style)))
  return distinctKeys([base, ...runs])
}

/** The distinct faces of all text in the subtrees. */
export function collectFontKeys(graph: NodeLookup, nodeIds: Iterable<string>): FontKey[] {
  return distinctKeys(subtreeNodes(graph, nodeIds).filter(isText).flatMap(nodeFontKeys))
}

export function collectTextCoverage(graph: NodeLookup, nodeIds: Iterable<string>): TextCoverage {
  const nodes = subtreeNodes(graph, nodeIds)
  const texts = nodes.filter(isText).map((node) => applyTextCase(node.text, node.textCase))
  return { characters: [...new Set(texts.join(''))].join(''), nodes }
}

function isText(node: SceneNode): boolean {
  return node.type === 'TEXT'
}

function distinctKeys(keys: readonly FontKey[]): FontKey[] {
  return [...new Map(keys.map((key) => [faceKey(...key), key])).values()]
}

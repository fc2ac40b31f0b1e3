import type { SceneNode } from '../../document/records/scene-node'
import type { FontKey } from '../../fonts/face'
import type { FallbackScript } from '../../fonts/fallback/fallback-packs'
import { fallbackScriptFor } from '../../fonts/fallback/fallback-scripts'
import {
  coverageDemand,
  type FontDemand,
  faceDemand,
  remoteCoverageDemand,
} from '../../fonts/fallback/font-demand'
import { fontResolutionQueue } from '../../fonts/fallback/font-resolution-queue'
import { fontManager } from '../../fonts/font-manager'
import { characterStyleAt, nodeFontKeys } from '../../fonts/node-fonts'
import { deleteAfter } from '../library/deletion'
import { buildParagraph } from './paragraph/build-paragraph'
import { missingGlyphCharacters, withShapedLines } from './paragraph/shaped-lines'
import { paragraphText } from './paragraph/text-pieces'
import type { TextResources } from './text-resources'

/** "exhausted": a face or a glyph is missing and there is nowhere left to look for it. */
export type FontReadiness = 'ready' | 'pending' | 'exhausted'

/** Tells whether a node's fonts are there, and starts loading those that are not. */
export function nodeFontReadiness(resources: TextResources, node: SceneNode): FontReadiness {
  if (node.type !== 'TEXT') return 'ready'
  const faces = nodeFontKeys(node).map((face) => faceReadiness(resources, node, face))
  if (faces.includes('pending')) return 'pending'
  if (faces.includes('exhausted')) return 'exhausted'
  return node.text && resources.fontProvider ? glyphReadiness(resources, node) : 'ready'
}

function faceReadiness(
  resources: TextResources,
  node: SceneNode,
  [family, style]: FontKey,
): FontReadiness {
  if (fontManager.isStyleLoaded(family, style)) return 'ready'
  if (waitFor(resources, node, faceDemand(family, style, node.text))) return 'pending'
  // The family's nearest loaded face stands in.
  return fontManager.isLoaded(family) ? 'ready' : 'exhausted'
}

function glyphReadiness(resources: TextResources, node: SceneNode): FontReadiness {
  const shaped = resources.shapingCache.get(node)
  shaped.missingCharacters ??= findMissingCharacters(resources, node)
  if (shaped.missingCharacters.length === 0) return 'ready'
  const waits = [...groupByScript(node, shaped.missingCharacters)].map(([script, characters]) =>
    coverageDemands(node, script, characters).some((demand) =>
      waitForCoverage(resources, node, demand),
    ),
  )
  return waits.includes(true) ? 'pending' : 'exhausted'
}

function findMissingCharacters(resources: TextResources, node: SceneNode): string[] {
  return deleteAfter(buildParagraph(resources, node), (paragraph) =>
    withShapedLines(paragraph, (lines) => missingGlyphCharacters(paragraphText(node), lines)),
  )
}

/** Omits characters that belong to no fallback script, such as emoji. */
function groupByScript(
  node: SceneNode,
  characters: readonly string[],
): Map<FallbackScript, string[]> {
  const groups = new Map<FallbackScript, string[]>()
  for (const character of characters) {
    const { textLanguage } = characterStyleAt(node, node.text.indexOf(character))
    const script = fallbackScriptFor(character, textLanguage)
    if (script) groups.set(script, [...(groups.get(script) ?? []), character])
  }
  return groups
}

/** The demands to try in order: larger subsets of the node's web fonts, then fallback fonts. */
function coverageDemands(
  node: SceneNode,
  script: FallbackScript,
  characters: readonly string[],
): FontDemand[] {
  const subsets = nodeFontKeys(node)
    .filter(([family, style]) => fontManager.remoteStyleNeedsCoverage(family, style, characters))
    .map(([family, style]) => remoteCoverageDemand(family, style, characters))
  return [...subsets, coverageDemand(script, characters)]
}

function waitForCoverage(resources: TextResources, node: SceneNode, demand: FontDemand): boolean {
  // The demand has loaded a font, yet the glyphs are still missing.
  if (fontResolutionQueue.state(demand).state === 'loaded') fontResolutionQueue.exhaust(demand)
  return waitFor(resources, node, demand)
}

/** Starts or joins the demand and returns true, or returns false once it has settled. */
function waitFor(resources: TextResources, node: SceneNode, demand: FontDemand): boolean {
  const { state } = fontResolutionQueue.state(demand)
  if (state !== 'idle' && state !== 'loading') return false
  resources.trackFontDemand(node, demand.key)
  // The queue never rejects; the outcome arrives through the callback.
  void fontResolutionQueue.demandForNode(demand, node.id, resources.onFontResolutionSettled)
  return true
}

/*
 * Checks that the shaping cache never serves a stale result after a text field changes. For each
 * field, the test draws a base node, then a changed copy while the cache is still filled, then the
 * same copy after clearing the cache. The drawings are compared as strings of pixel alpha. All
 * cases share one set of resources, so entries of earlier cases may still be cached.
 */
import { beforeAll, expect, test } from 'vitest'
import { opaqueBlack } from '../../document/records/color'
import { solidFill } from '../../document/records/paint'
import type { SceneNode } from '../../document/records/scene-node'
import type { CharacterStyle } from '../../document/records/text-style'
import { renderText } from './draw-text'
import { createTextResources, drawInk, textNode } from './testing/text-fixture'
import type { TextResources } from './text-resources'

/** Fills are not cached, and the other fields have no effect in the test fonts. */
type IgnoredField =
  'fills' | 'fontVariations' | 'textLanguage' | 'textDecorationSkipInk' | 'textUnderlineOffset'

/**
 * `CHANGES` is a record over this type, so a new style field fails to compile until it gets a
 * change there or is ignored above.
 */
type TextField =
  | Exclude<keyof CharacterStyle, IgnoredField>
  | 'text'
  | 'styleRuns'
  | 'width'
  | 'textAlignHorizontal'
  | 'textAlignVertical'
  | 'textDirection'
  | 'textAutoResize'
  | 'textTruncation'
  | 'textCase'

/** Each value changes what is drawn of `BASE`. */
const CHANGES: Readonly<Record<TextField, Partial<SceneNode>>> = {
  text: { text: 'other' },
  styleRuns: { styleRuns: [{ start: 0, length: 3, style: { fontSize: 60 } }] },
  width: { width: 150 },
  textAlignHorizontal: { textAlignHorizontal: 'RIGHT' },
  textAlignVertical: { textAlignVertical: 'BOTTOM', textAutoResize: 'NONE' },
  textDirection: { textDirection: 'RTL' },
  textAutoResize: { textAutoResize: 'WIDTH_AND_HEIGHT' },
  textTruncation: { textTruncation: 'ENDING', maxLines: 1 },
  textCase: { textCase: 'UPPER' },
  fontFamily: { fontFamily: 'Noto Sans SC' },
  fontWeight: { fontWeight: 700 },
  italic: { italic: true },
  fontSize: { fontSize: 30 },
  letterSpacing: { letterSpacing: 5 },
  lineHeight: { lineHeight: 80 },
  textDecoration: { textDecoration: 'STRIKETHROUGH' },
  textDecorationStyle: { textDecorationStyle: 'DOTTED' },
  textDecorationThickness: { textDecorationThickness: 9 },
  textDecorationFills: { textDecorationFills: [{ ...solidFill(opaqueBlack), opacity: 0.5 }] },
  fontFeatures: { fontFeatures: [{ tag: 'kern', enabled: false }] },
}

/**
 * The underline gives the changes of decoration style, thickness and fills something to act on,
 * and "AV" is a pair that kerning moves.
 */
const BASE = textNode('AVgjy office 直す and more words', { textDecoration: 'UNDERLINE' })

let resources: TextResources
beforeAll(async () => {
  resources = await createTextResources()
})

/** Comparing the arrays themselves would take seconds. */
function inkOf(node: SceneNode): string {
  const ink = drawInk(resources, (canvas, paint) => renderText(resources, canvas, node, paint))
  return Buffer.from(ink).toString('base64')
}

// A field missing from the cache key would make `changed` repeat the base drawing and differ from
// `fresh`.
test.each(Object.entries(CHANGES))('a changed %s is drawn as with an empty cache', (_, change) => {
  const before = inkOf(BASE)
  const changed = inkOf({ ...BASE, ...change })
  resources.shapingCache.clear()
  const fresh = inkOf({ ...BASE, ...change })
  // Comparing to a boolean keeps a failure message free of the strings, which encode 96,000 bytes
  // each.
  expect(changed === fresh).toBe(true)
  // Without this, a change that has no visible effect would pass the check above and prove
  // nothing.
  expect(changed === before).toBe(false)
})

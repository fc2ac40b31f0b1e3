/*
 * Reads from a font file's tables the names and weights by which its faces can be referred to. The
 * parsed font passes through two lookups: one walks the platforms for a name record, the other
 * picks a language within that record. Each named instance gets its own PostScript name or one
 * built from the font's prefix.
 */
import type { LocalizedName, NamedInstance } from 'opentype.js'
import type { FaceData } from '../../../../engine/fonts/face'
import { probeFontFile } from '../../../../engine/fonts/font-file-probe'
import { type ParsedFace, parseFace } from '../../../../engine/fonts/parsed-face'

/** The parser's keys for the name IDs 2, 6, 17 and 25. */
const NAME_KEYS = {
  subfamily: 'fontSubfamily',
  postScript: 'postScriptName',
  typographicSubfamily: 'preferredSubfamily',
  variationsPrefix: '25',
} as const
/**
 * Tried in this order: a later platform counts only if the earlier ones give no name.
 */
const PLATFORMS = ['windows', 'macintosh', 'unicode'] as const

/** A named instance of a variable font. */
export interface FontInstance {
  postScriptName: string
  subfamilyName: string | undefined
  weight: number
}

interface FontNaming {
  postScriptName: string | undefined
  subfamilyName: string | undefined
  /** The OS/2 weight class. */
  weight: number | undefined
  /**
   * True if the file has a weight axis, even if it lists no usable instances.
   */
  variableWeight: boolean
  instances: FontInstance[]
}

/** Null when the file cannot be parsed. `parseFace` parses each file only once. */
export function parseFontNames(bytes: FaceData): FontNaming | null {
  const font = parseFace(bytes)
  if (!font) return null
  return {
    postScriptName: fontNameRecord(font, 'postScript'),
    subfamilyName:
      fontNameRecord(font, 'typographicSubfamily') ?? fontNameRecord(font, 'subfamily'),
    weight: font.tables.os2?.usWeightClass,
    variableWeight: probeFontFile(bytes).weightAxis !== null,
    instances: (font.tables.fvar?.instances ?? []).flatMap((instance) => {
      // An instance without a weight coordinate or a name is dropped, so both fields are always
      // set in the result.
      const weight = instance.coordinates.wght
      const postScriptName = instancePostScriptName(font, instance)
      if (weight === undefined || !postScriptName) return []
      return { postScriptName, subfamilyName: pickEnglishName(instance.name), weight }
    }),
  }
}

function fontNameRecord(font: ParsedFace, name: keyof typeof NAME_KEYS): string | undefined {
  return PLATFORMS.map((platform) => pickEnglishName(font.names[platform]?.[NAME_KEYS[name]])).find(
    Boolean,
  )
}

/**
 * `||` rather than `??` makes an empty string fall through to the next language.
 */
function pickEnglishName(texts: LocalizedName = {}): string | undefined {
  return texts.en || texts['en-US'] || Object.values(texts).find(Boolean)
}

function instancePostScriptName(font: ParsedFace, instance: NamedInstance): string | undefined {
  const ownName = pickEnglishName(instance.postScriptName || {})
  if (ownName) return ownName
  const prefix = fontNameRecord(font, 'variationsPrefix')
  const subfamily = pickEnglishName(instance.name)
  // The prefix "Flex" and the subfamily "Extra Bold" give "Flex-ExtraBold". Undefined if either
  // part is missing.
  return prefix && subfamily && `${prefix}-${subfamily.replace(/[^\p{L}\p{N}]/gu, '')}`
}

/*
 * Describes the plain records that messages carry, with no runtime code, so nothing here checks a
 * decoded value against its type. VariableData ties the shapes together: paints, effects and
 * component property assignments embed it, and its value can point on to another asset through an
 * AssetReference. Vector outlines stay outside the records: paths and glyphs give an index into
 * the message's blobs. Where a member is optional, absence is distinct from zero, false or empty
 * text.
 */
import type { GUID } from './guid'

// The members of fig-schema.kiwi that the engine reads or writes. Enum values are their names;
// they are typed as strings because a file's own schema may name more of them.

export interface KiwiVector {
  x: number
  y: number
}

export interface KiwiColor {
  r: number
  g: number
  b: number
  a: number
}

export interface KiwiMatrix {
  m00: number
  m01: number
  m02: number
  m10: number
  m11: number
  m12: number
}

export interface KiwiNumber {
  value: number
  units: string
}

/**
 * The position is text, so comparing two of them with < goes character by character: "10" sorts
 * before "9".
 */
export interface ParentIndex {
  guid: GUID
  position: string
}

/** Names a style, symbol, variable or variable set: a local one by GUID, a library's by key. */
export interface AssetReference {
  guid?: GUID
  assetRef?: { key?: string; version?: string }
}

export interface VariableData {
  dataType?: string
  resolvedDataType?: string
  /**
   * The type ties neither data type name to the member that is filled, and it allows none or
   * several. Test a member against undefined, since false, 0 and empty text are real values.
   */
  value?: {
    boolValue?: boolean
    textValue?: string
    floatValue?: number
    colorValue?: KiwiColor
    alias?: AssetReference
    symbolIdValue?: AssetReference
    textDataValue?: { characters?: string }
  }
}

export interface VariableDataMapEntry {
  variableData?: VariableData
  variableField?: string
}

export interface VariableDataValuesEntry {
  modeID?: GUID
  variableData?: VariableData
}

export interface KiwiPaint {
  type?: string
  color?: KiwiColor
  opacity?: number
  visible?: boolean
  blendMode?: string
  stops?: { color: KiwiColor; position: number }[]
  transform?: KiwiMatrix
  /**
   * The hash may be raw bytes or text, so narrow it before use. Two byte arrays with equal
   * contents are still unequal under ===.
   */
  image?: { hash?: Uint8Array | string }
  imageScaleMode?: string
  colorVar?: VariableData
  /** The schema lacks this field: only changes that were exported and never encoded have it. */
  colorVariableBinding?: { variableID: GUID }
  sourceNodeId?: GUID
  scale?: number
  spacing?: number
  patternSpacing?: KiwiVector
  patternTileType?: string
  verticalAlignment?: string
  horizontalAlignment?: string
  noiseType?: string
  density?: number
  noiseSize?: KiwiVector
  customEffectId?: AssetReference
}

export interface KiwiEffect {
  type?: string
  color?: KiwiColor
  offset?: KiwiVector
  radius?: number
  spread?: number
  visible?: boolean
  blendMode?: string
  showShadowBehindNode?: boolean
  colorVar?: VariableData
}

export interface KiwiPath {
  windingRule?: string
  /** An index into the message's blobs. */
  commandsBlob?: number
  styleID?: number
}

export interface KiwiArcData {
  startingAngle?: number
  endingAngle?: number
  innerRadius?: number
}

export interface KiwiExportSettings {
  /**
   * An enum may arrive as its name or as its number here, so a comparison with the name alone
   * misses the numeric form.
   */
  imageType?: string | number
  constraint?: { type: string | number; value: number }
}

export interface FontName {
  family: string
  style: string
  postscript: string
}

export interface KiwiFontVariation {
  axisTag?: number
  axisName?: string
  value?: number
}

export interface KiwiGlyph {
  /** An index into the message's blobs. */
  commandsBlob?: number
  position?: KiwiVector
  fontSize?: number
  firstCharacter?: number
  advance?: number
  rotation?: number
}

export interface Baseline {
  position?: KiwiVector
  width?: number
  lineY?: number
  lineHeight?: number
  lineAscent?: number
  firstCharacter?: number
  endCharacter?: number
}

export interface FontMetaData {
  key?: FontName
  fontLineHeight?: number
  fontDigest?: Uint8Array
  fontStyle?: string
  fontWeight?: number
}

export interface DerivedTextData {
  layoutSize?: KiwiVector
  baselines?: Baseline[]
  glyphs?: KiwiGlyph[]
  fontMetaData?: FontMetaData[]
  logicalIndexToCharacterOffsetMap?: number[]
  derivedLines?: { directionality?: string }[]
  truncationStartIndex?: number
  truncatedHeight?: number
}

export interface ComponentPropValue {
  boolValue?: boolean
  /**
   * Unlike the text in VariableData, this may be a bare string or a record around one; check with
   * typeof before reading the characters.
   */
  textValue?: string | { characters?: string }
  textDataValue?: { characters?: string }
  guidValue?: GUID
}

export interface ComponentPropDef {
  id?: GUID
  name?: string
  type?: string
  initialValue?: ComponentPropValue
  preferredValues?: {
    stringValues?: string[]
    instanceSwapValues?: { type?: string; key?: string }[]
  }
}

export interface ComponentPropRef {
  defID?: GUID
  componentPropNodeField?: string | number
  isDeleted?: boolean
}

export interface ComponentPropAssignment {
  defID?: GUID
  value?: ComponentPropValue
  varValue?: VariableData
}

/*
 * Describes messages as the codec takes and returns them: a list of node changes, and the blobs
 * that these refer to by index. The field groups only divide up one flat record, `NodeChange`,
 * which also serves as the entry type of overrides and style tables. The encoder finds members by
 * name and leaves out names that the schema lacks, so a misspelled member here would compile and
 * then vanish from the output. The types are not checked at run time, and members are optional
 * because a message carries just the fields that were set.
 */
import type { GUID } from './guid'
import type {
  AssetReference,
  ComponentPropAssignment,
  ComponentPropDef,
  ComponentPropRef,
  DerivedTextData,
  FontName,
  KiwiArcData,
  KiwiColor,
  KiwiEffect,
  KiwiExportSettings,
  KiwiFontVariation,
  KiwiMatrix,
  KiwiNumber,
  KiwiPaint,
  KiwiPath,
  KiwiVector,
  ParentIndex,
  VariableDataMapEntry,
  VariableDataValuesEntry,
} from './values'

export interface FigMessage {
  type?: string
  sessionID?: number
  ackID?: number
  pasteID?: number
  pasteFileKey?: string
  nodeChanges?: NodeChange[]
  /**
   * `bytes` can be missing, and `blobsOf` then puts an empty array in its place, so that positions
   * still match.
   */
  blobs?: { bytes?: Uint8Array }[]
}

/** Large binary values of a message. Node changes refer to them by index. */
export type Blobs = readonly Uint8Array[]

/** One node's data, or a partial set of it as an override. Decoded records hold more members. */
export interface NodeChange
  extends ShapeFields,
    PaintFields,
    TextFields,
    StackFields,
    ComponentFields,
    VariableFields {
  guid?: GUID
  phase?: string
  parentIndex?: ParentIndex
  /**
   * Enum values are plain strings here, so the compiler accepts a name that the schema does not
   * have, and the encoder throws on it. A number that the schema does not name leaves the member
   * out of a decoded record.
   */
  type?: string
  name?: string
  /**
   * False and undefined differ: the encoder writes false as a value, but leaves an undefined
   * member out.
   */
  visible?: boolean
  locked?: boolean
  autoRename?: boolean
  internalOnly?: boolean
  /**
   * Encoding needs both coordinates: { x: 1 } throws at y instead of writing a partial vector.
   */
  size?: KiwiVector
  transform?: KiwiMatrix
  /**
   * The wrapper and its value can each be missing, so test for both before reading a coordinate.
   */
  minSize?: { value?: KiwiVector }
  maxSize?: { value?: KiwiVector }
  /** Set while the aspect ratio is locked. */
  targetAspectRatio?: { value?: KiwiVector }
  horizontalConstraint?: string
  verticalConstraint?: string
  stackCounterAlignContent?: string
  frameMaskDisabled?: boolean
  resizeToFit?: boolean
  exportSettings?: KiwiExportSettings[]
  pluginData?: { pluginID?: string; key?: string; value?: string }[]
  pluginRelaunchData?: {
    pluginID?: string
    message?: string
    command?: string
    isDeleted?: boolean
  }[]
  documentColorProfile?: string
  pageType?: string
  guides?: unknown[]
  /** The entry's id in a style override table. */
  styleID?: number
}

interface ShapeFields {
  cornerRadius?: number
  /**
   * The corners are separate members beside `cornerRadius`, and each can be missing by itself, so
   * a partial record may carry just one of them.
   */
  rectangleTopLeftCornerRadius?: number
  rectangleTopRightCornerRadius?: number
  rectangleBottomRightCornerRadius?: number
  rectangleBottomLeftCornerRadius?: number
  rectangleCornerRadiiIndependent?: boolean
  cornerSmoothing?: number
  count?: number
  starInnerScale?: number
  arcData?: KiwiArcData
  booleanOperation?: string
  handleMirroring?: string
  vectorData?: VectorData
  fillGeometry?: KiwiPath[]
  strokeGeometry?: KiwiPath[]
}

export interface VectorData {
  /**
   * An index into the message's blobs. 0 is the first blob, so compare with undefined rather than
   * testing for a truthy value.
   */
  vectorNetworkBlob?: number
  /** The size that the network's coordinates refer to. */
  normalizedSize?: KiwiVector
  /**
   * An entry is identified by its `styleID`, not by its position in the list.
   */
  styleOverrideTable?: NodeChange[]
}

interface PaintFields {
  opacity?: number
  blendMode?: string
  fillPaints?: KiwiPaint[]
  strokePaints?: KiwiPaint[]
  backgroundPaints?: KiwiPaint[]
  backgroundColor?: KiwiColor
  effects?: KiwiEffect[]
  layoutGrids?: Record<string, unknown>[]
  mask?: boolean
  maskType?: string
  maskIsOutline?: boolean
  strokeWeight?: number
  strokeAlign?: string
  strokeCap?: string
  strokeJoin?: string
  miterLimit?: number
  /**
   * An empty list is still written, as a count of 0, whereas undefined leaves the member out.
   */
  dashPattern?: number[]
  borderTopWeight?: number
  borderRightWeight?: number
  borderBottomWeight?: number
  borderLeftWeight?: number
  borderStrokeWeightsIndependent?: boolean
  styleType?: string
  /**
   * These references are of type `AssetReference`, while the `inherit` members below hold a bare
   * GUID, so the one cannot simply be copied into the other.
   */
  styleIdForFill?: AssetReference
  styleIdForStrokeFill?: AssetReference
  styleIdForText?: AssetReference
  styleIdForEffect?: AssetReference
  styleIdForGrid?: AssetReference
  inheritFillStyleID?: GUID
  inheritFillStyleIDForStroke?: GUID
  inheritTextStyleID?: GUID
  inheritEffectStyleID?: GUID
  inheritGridStyleID?: GUID
}

export interface TextData {
  /**
   * A string's `length` counts the same units as the style ids. "a😀" has length 3, so styling just
   * the emoji with entry 1 takes the ids [0, 1, 1].
   */
  characters?: string
  /** The style of each UTF-16 code unit: a `styleID` of the table, or 0 for the node's own. */
  characterStyleIDs?: number[]
  styleOverrideTable?: NodeChange[]
  lines?: { lineType?: string }[]
}

export interface OpenTypeFields {
  fontVariantCommonLigatures?: boolean
  fontVariantContextualLigatures?: boolean
  fontVariantDiscretionaryLigatures?: boolean
  fontVariantHistoricalLigatures?: boolean
  fontVariantOrdinal?: boolean
  fontVariantSlashedZero?: boolean
  fontVariantNumericFigure?: string
  fontVariantNumericSpacing?: string
  fontVariantNumericFraction?: string
  fontVariantCaps?: string
  /**
   * Features are listed by name, such as "SS01". On and off are separate lists, so a feature that
   * is in neither has no setting here.
   */
  toggledOnOTFeatures?: string[]
  toggledOffOTFeatures?: string[]
}

interface TextFields extends OpenTypeFields {
  textData?: TextData
  derivedTextData?: DerivedTextData
  fontName?: FontName
  fontSize?: number
  fontVersion?: string
  fontVariations?: KiwiFontVariation[]
  lineHeight?: KiwiNumber
  letterSpacing?: KiwiNumber
  textAlignHorizontal?: string
  textAlignVertical?: string
  textAutoResize?: string
  textCase?: string
  textTruncation?: string
  maxLines?: number
  leadingTrim?: string
  textDecoration?: string
  textDecorationStyle?: string
  textDecorationThickness?: KiwiNumber
  textDecorationSkipInk?: boolean
  textDecorationFillPaints?: KiwiPaint[]
  textUnderlineOffset?: KiwiNumber
  textUserLayoutVersion?: number
  textExplicitLayoutVersion?: number
  textBidiVersion?: number
  emojiImageSet?: string
}

/** The format calls an auto layout a stack. */
export interface StackFields {
  stackMode?: string
  stackSpacing?: number
  /**
   * The engine's nodes have one padding for each side, but here only right and bottom have a
   * member of their own. A conversion therefore cannot copy the paddings name by name.
   */
  stackPadding?: number
  stackPaddingRight?: number
  stackPaddingBottom?: number
  stackCounterAlign?: string
  stackJustify?: string
  stackCounterAlignItems?: string
  stackPrimaryAlignItems?: string
  stackPrimarySizing?: string
  stackCounterSizing?: string
  stackVerticalPadding?: number
  stackHorizontalPadding?: number
  stackWrap?: string
  stackPositioning?: string
  stackChildPrimaryGrow?: number
  stackChildAlignSelf?: string
  stackCounterSpacing?: number
  bordersTakeSpace?: boolean
  stackReverseZIndex?: boolean
}

/** The format calls a component a symbol. */
interface ComponentFields {
  /**
   * Each override is itself a partial `NodeChange`, which finds its target through `guidPath`. For
   * node 1:300 inside the nested instance 1:20, the path holds those two GUIDs in reverse order of
   * mention, and `guidPathToString` gives "1:20/1:300".
   */
  symbolData?: { symbolID?: GUID; symbolOverrides?: NodeChange[]; uniformScaleFactor?: number }
  derivedSymbolData?: NodeChange[]
  derivedSymbolDataLayoutVersion?: number
  /** An override's target: one GUID for each nested instance on the way, then the node's. */
  guidPath?: { guids?: GUID[] }
  overriddenSymbolID?: GUID
  overrideKey?: GUID
  componentPropDefs?: ComponentPropDef[]
  componentPropRefs?: ComponentPropRef[]
  componentPropAssignments?: ComponentPropAssignment[]
  variantPropSpecs?: { propDefId?: GUID; value?: string }[]
  key?: string
  version?: string
  userFacingVersion?: string
  componentKey?: string
  sourceLibraryKey?: string
  publishID?: GUID
  sharedSymbolVersion?: string
  publishedVersion?: string
  isPublishable?: boolean
  isSymbolPublishable?: boolean
  symbolDescription?: string
  symbolLinks?: { uri?: string; displayName?: string; displayText?: string }[]
}

interface VariableFields {
  /**
   * Kiwi has no map type, so maps arrive as lists of entries. Finding a key means searching the
   * list, and the format itself does not rule out a repeated key.
   */
  variableConsumptionMap?: { entries?: VariableDataMapEntry[] }
  /**
   * Decoding creates a new object for each GUID, so compare ids by their two numbers or their
   * text; `===` is false even for equal ones.
   */
  variableModeBySetMap?: { entries?: { variableSetID?: AssetReference; variableModeID?: GUID }[] }
  variableSetModes?: { id?: GUID; name?: string }[]
  variableSetID?: AssetReference
  variableResolvedType?: string
  variableDataValues?: { entries?: VariableDataValuesEntry[] }
}

import * as v from 'valibot'
import { limitPointCount } from '../../document/geometry/polygon-points'
import type { NodeFields } from '../../document/records/scene-node'
import type { TextCase } from '../../document/records/text-style'
import {
  BlendModeSchema,
  CharacterStyleSchema,
  DerivedGlyphSchema,
  EffectSchema,
  Finite,
  GeometryPathSchema,
  HandleMirroringSchema,
  Int32,
  LayoutGridSchema,
  NodeSourceSchema,
  NullableString,
  openEnum,
  StringRecord,
  StrokeJoinSchema,
  StrokeSchema,
  StyleRunSchema,
  UnknownRecord,
  VectorNetworkSchema,
} from './value-schemas'

const { entriesFromList: each } = v

const COUNTER_AXIS_ALIGNS = ['MIN', 'CENTER', 'MAX', 'STRETCH', 'BASELINE'] as const
const Direction = v.picklist(['AUTO', 'LTR', 'RTL'])
const Box = v.object(each(['x', 'y', 'width', 'height'], Finite))

const GENERAL_FIELDS = {
  ...Box.entries,
  name: v.string(),
  rotation: Finite,
  source: NodeSourceSchema,
  figmaDerivedLayout: v.nullable(v.partial(Box)),
  exportSettings: v.array(
    v.object({ scale: Finite, format: v.picklist(['png', 'jpg', 'webp', 'svg', 'pdf']) }),
  ),
  pluginData: v.array(v.object(each(['pluginId', 'key', 'value'], v.string()))),
  pluginRelaunchData: v.array(
    v.object({ ...each(['pluginId', 'command', 'message'], v.string()), isDeleted: v.boolean() }),
  ),
  ...each(
    ['flipX', 'flipY', 'internalOnly', 'visible', 'locked', 'expanded', 'autoRename'],
    v.boolean(),
  ),
  ...each(['boundVariables', 'variableModes'], StringRecord),
}

const SHAPE_FIELDS = {
  independentCorners: v.boolean(),
  pointCount: v.pipe(Finite, v.transform(limitPointCount)),
  arcData: v.nullable(v.object(each(['startingAngle', 'endingAngle', 'innerRadius'], Finite))),
  vectorNetwork: v.nullable(VectorNetworkSchema),
  handleMirroring: HandleMirroringSchema,
  booleanOperation: v.optional(v.picklist(['UNION', 'SUBTRACT', 'INTERSECT', 'EXCLUDE'])),
  ...each(['topLeftRadius', 'topRightRadius', 'bottomRightRadius', 'bottomLeftRadius'], Finite),
  ...each(['cornerRadius', 'cornerSmoothing', 'starInnerRadius'], Finite),
  ...each(['fillGeometry', 'strokeGeometry'], v.array(GeometryPathSchema)),
}

const PAINT_FIELDS = {
  strokes: v.array(StrokeSchema),
  effects: v.array(EffectSchema),
  layoutGrids: v.array(LayoutGridSchema),
  blendMode: BlendModeSchema,
  maskType: v.picklist(['ALPHA', 'VECTOR', 'LUMINANCE']),
  strokeCap: v.string(),
  strokeJoin: StrokeJoinSchema,
  dashPattern: v.array(Finite),
  sharedStyleType: v.nullable(v.picklist(['FILL', 'TEXT', 'EFFECT', 'GRID'])),
  ...each(['opacity', 'strokeMiterLimit'], Finite),
  ...each(
    ['borderTopWeight', 'borderRightWeight', 'borderBottomWeight', 'borderLeftWeight'],
    Finite,
  ),
  ...each(['isMask', 'maskIsOutline', 'clipsContent'], v.boolean()),
  ...each(['independentStrokeWeights', 'strokesIncludedInLayout'], v.boolean()),
  ...each(
    ['fillStyleId', 'strokeStyleId', 'textStyleId', 'effectStyleId', 'gridStyleId'],
    NullableString,
  ),
}

const TEXT_FIELDS = {
  ...CharacterStyleSchema.entries,
  text: v.string(),
  textAlignHorizontal: v.picklist(['LEFT', 'CENTER', 'RIGHT', 'JUSTIFIED']),
  textAlignVertical: v.picklist(['TOP', 'CENTER', 'BOTTOM']),
  textAutoResize: v.picklist(['NONE', 'WIDTH_AND_HEIGHT', 'HEIGHT', 'TRUNCATE']),
  growthWhenEdited: v.nullable(v.picklist(['SIDEWAYS', 'DOWNWARD'])),
  textDirection: Direction,
  textCase: openEnum<TextCase>(),
  leadingTrim: v.picklist(['NONE', 'CAP_HEIGHT']),
  maxLines: v.nullable(Int32),
  textTruncation: v.picklist(['DISABLED', 'ENDING']),
  styleRuns: v.array(StyleRunSchema),
  figmaDerivedTextGlyphs: v.nullable(v.array(DerivedGlyphSchema)),
}

const LAYOUT_FIELDS = {
  layoutMode: v.picklist(['NONE', 'HORIZONTAL', 'VERTICAL', 'GRID']),
  layoutDirection: Direction,
  layoutWrap: v.picklist(['NO_WRAP', 'WRAP']),
  primaryAxisAlign: v.picklist(['MIN', 'CENTER', 'MAX', 'SPACE_BETWEEN']),
  counterAxisAlign: v.picklist(COUNTER_AXIS_ALIGNS),
  counterAxisAlignContent: v.picklist(['AUTO', 'SPACE_BETWEEN']),
  itemReverseZIndex: v.boolean(),
  layoutPositioning: v.picklist(['AUTO', 'ABSOLUTE']),
  layoutAlignSelf: v.picklist(['AUTO', ...COUNTER_AXIS_ALIGNS]),
  gridPosition: v.nullable(v.object(each(['column', 'columnSpan', 'row', 'rowSpan'], Finite))),
  ...each(['primaryAxisSizing', 'counterAxisSizing'], v.picklist(['FIXED', 'HUG', 'FILL'])),
  ...each(['itemSpacing', 'counterAxisSpacing', 'gridColumnGap', 'gridRowGap'], Finite),
  ...each(['paddingTop', 'paddingRight', 'paddingBottom', 'paddingLeft', 'layoutGrow'], Finite),
  ...each(
    ['gridTemplateColumns', 'gridTemplateRows'],
    v.array(v.object({ sizing: v.picklist(['FR', 'FIXED', 'AUTO']), value: Finite })),
  ),
  ...each(
    ['horizontalConstraint', 'verticalConstraint'],
    v.picklist(['MIN', 'CENTER', 'MAX', 'STRETCH', 'SCALE']),
  ),
  ...each(['minWidth', 'minHeight'], v.nullable(Finite)),
  // A maximum may be infinite.
  ...each(['maxWidth', 'maxHeight'], v.nullable(v.number())),
}

const COMPONENT_FIELDS = {
  overrides: UnknownRecord,
  componentPropertyDefinitions: v.array(
    v.object({
      type: v.picklist(['VARIANT', 'TEXT', 'BOOLEAN', 'INSTANCE_SWAP']),
      ...each(['id', 'name', 'defaultValue'], v.string()),
      ...each(['variantOptions', 'preferredValues'], v.optional(v.array(v.string()))),
    }),
  ),
  componentPropertyReferences: v.array(
    v.object({ propertyId: v.string(), field: v.picklist(['TEXT', 'VISIBLE', 'INSTANCE_SWAP']) }),
  ),
  symbolDescription: v.string(),
  symbolLinks: v.array(
    v.object({ uri: v.string(), ...each(['displayName', 'displayText'], v.optional(v.string())) }),
  ),
  variantPropSpecs: v.array(v.object(each(['propDefId', 'value'], v.string()))),
  ...each(['componentPropertyAssignments', 'componentPropertyValues'], StringRecord),
  ...each(['componentId', 'componentKey', 'sourceLibraryKey', 'overrideKey'], NullableString),
  ...each(['publishId', 'sharedSymbolVersion', 'publishedVersion'], NullableString),
  ...each(['isPublishable', 'isSymbolPublishable'], v.boolean()),
}

/** Every field but `type` and `textPicture`. A field added to `SceneNode` must be added here. */
export const NodeFieldsSchema = v.object({
  ...GENERAL_FIELDS,
  ...SHAPE_FIELDS,
  ...PAINT_FIELDS,
  ...TEXT_FIELDS,
  ...LAYOUT_FIELDS,
  ...COMPONENT_FIELDS,
} satisfies Record<Exclude<keyof NodeFields, 'type' | 'textPicture'>, v.GenericSchema>)

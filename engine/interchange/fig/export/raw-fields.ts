import { isRecord, omitKeys } from '../../../document/records/plain-data'
import { liveRawNodeFields } from '../../../document/records/raw-fields'
import type { SceneNode } from '../../../document/records/scene-node'
import { parseGuid } from '../../kiwi/guid'
import type { NodeChange } from '../../kiwi/node-change'
import type { KiwiEffect } from '../../kiwi/values'
import { type AssetKeyMap, resolveVariableRef } from '../values/asset-keys'
import { exportCounterAlignItems, exportJustify } from '../values/enums'
import { BLOB_MARKER } from '../values/raw-blobs'
import { type FigExportContext, internBlob } from './export-context'

const JUSTIFY_FIELDS = new Set(['stackJustify', 'stackPrimaryAlignItems', 'stackCounterAlign'])
const CONSUMPTION_MAPS = new Set(['variableConsumptionMap', 'parameterConsumptionMap'])

/** The variable types that can be encoded. The others are empty in the built-in schema. */
const WRITABLE_VARIABLE_TYPES = new Set<unknown>([
  'BOOLEAN',
  'FLOAT',
  'STRING',
  'ALIAS',
  'COLOR',
  'SYMBOL_ID',
  'TEXT_DATA',
  'PROP_REF',
])

const NEVER_MERGED = [
  'pageType',
  'derivedSymbolData',
  'derivedSymbolDataLayoutVersion',
  'sourceLibraryKey',
  'minSize',
  'maxSize',
  ...CONSUMPTION_MAPS,
]

/** A node models these fields only in part, so their unedited raw values win. */
const PREFERRED_RAW_FIELDS = new Set([
  'fillPaints',
  'strokePaints',
  'derivedTextData',
  'textDecorationFillPaints',
])

/** Converts a kept raw value back to message form: blob markers become indices of this message. */
export function encodeRawFigValue(value: unknown, context: FigExportContext): unknown {
  if (Array.isArray(value)) return value.map((element) => encodeRawFigValue(element, context))
  if (!isRecord(value)) return value
  if (BLOB_MARKER in value) {
    const bytes = value[BLOB_MARKER]
    return internBlob(context, bytes instanceof Uint8Array ? bytes : new Uint8Array())
  }
  const encoded: Record<string, unknown> = {}
  for (const [name, member] of Object.entries(value)) {
    const result = encodeMember(name, member, context)
    if (result !== undefined) encoded[name] = result
  }
  return encoded
}

function encodeMember(name: string, value: unknown, context: FigExportContext): unknown {
  if (CONSUMPTION_MAPS.has(name)) {
    const all = isRecord(value) && Array.isArray(value.entries) ? value.entries : []
    const entries = all.filter(isWritableConsumption)
    return entries.length > 0 ? { entries: encodeRawFigValue(entries, context) } : undefined
  }
  if (typeof value !== 'string') return encodeRawFigValue(value, context)
  if (name === 'stackCounterAlignItems') return exportCounterAlignItems(value)
  return JUSTIFY_FIELDS.has(name) ? exportJustify(value) : value
}

function isWritableConsumption(entry: unknown): boolean {
  if (!isRecord(entry) || !isRecord(entry.variableData)) return false
  const { dataType, value } = entry.variableData
  return WRITABLE_VARIABLE_TYPES.has(dataType) || (isRecord(value) && 'propRefValue' in value)
}

/** The cast is safe as long as `T` is the type that the raw list was decoded as. */
export function encodeRawList<T>(list: readonly unknown[], context: FigExportContext): T[] {
  return list.map((entry) => encodeRawFigValue(entry, context) as T)
}

/** Fills in what the node's own fields did not write. */
export function mergeRawFigFields(
  context: FigExportContext,
  node: SceneNode,
  change: NodeChange,
): void {
  const raw = liveRawNodeFields(node)
  const isImported = node.source.id !== null
  for (const [name, value] of Object.entries(omitKeys(raw, NEVER_MERGED))) {
    const isPreferred = isImported && PREFERRED_RAW_FIELDS.has(name)
    if (isPreferred || Reflect.get(change, name) === undefined) {
      Reflect.set(change, name, encodeRawFigValue(value, context))
    }
  }
  if (isImported && context.assetRefToVarGuid?.size && Array.isArray(raw.effects)) {
    const effects = encodeRawList<KiwiEffect>(raw.effects, context)
    change.effects = resolveEffectVariableRefs(effects, context.assetRefToVarGuid)
  }
}

/** Points effect colors that name a library variable by key at its GUID in this message. */
export function resolveEffectVariableRefs(
  effects: readonly KiwiEffect[],
  assetKeyMap: AssetKeyMap,
): KiwiEffect[] {
  return effects.map((effect) => {
    const value = effect.colorVar?.value
    const guid = value?.alias?.guid ? undefined : resolveVariableRef(value?.alias, assetKeyMap)
    if (!guid) return effect
    const alias = { guid: parseGuid(guid) }
    return { ...effect, colorVar: { ...effect.colorVar, value: { ...value, alias } } }
  })
}

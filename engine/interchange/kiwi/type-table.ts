import type { DefinitionKind, Schema } from 'kiwi-schema'

const NATIVE_TYPES = ['bool', 'byte', 'int', 'uint', 'float', 'string', 'int64', 'uint64'] as const

export type NativeType = (typeof NATIVE_TYPES)[number]

export interface KiwiField {
  name: string
  /** The field number in a message. */
  id: number
  type: NativeType | KiwiType
  isArray: boolean
  /** The decoder reads the value and discards it. */
  isIgnored: boolean
}

/** A definition with its references resolved and its members indexed. */
export interface KiwiType {
  name: string
  kind: DefinitionKind
  fieldsByName: Map<string, KiwiField>
  fieldsById: Map<number, KiwiField>
}

/** The root type `Message`, from which every type that a message can hold is reached. */
export function resolveMessageType({ definitions }: Schema): KiwiType {
  const types = definitions.map(
    ({ name, kind }): KiwiType => ({ name, kind, fieldsByName: new Map(), fieldsById: new Map() }),
  )
  const typesByName = new Map(types.map((type) => [type.name, type]))
  const resolve = (name: string): KiwiType => {
    const type = typesByName.get(name)
    if (!type) throw new Error(`The schema does not define the type ${JSON.stringify(name)}`)
    return type
  }

  definitions.forEach(({ fields }, index) => {
    const owner = types[index]!
    for (const { name, value, type, isArray, isDeprecated } of fields) {
      // Enum values have no type.
      const typeName = type ?? 'uint'
      const field: KiwiField = {
        name,
        id: value,
        type: NATIVE_TYPES.find((native) => native === typeName) ?? resolve(typeName),
        isArray,
        // Assigning "__proto__" would replace the prototype of the decoded record.
        isIgnored: isDeprecated || name === '__proto__',
      }
      owner.fieldsByName.set(name, field)
      owner.fieldsById.set(value, field)
    }
  })
  return resolve('Message')
}

/**
 * Makes the decoder discard each field of `actual` whose value would not be of the kind that
 * `expected` gives it, so that a foreign schema can't put a number where the code reads a list.
 * Types are paired through their fields, since their names differ between file versions.
 */
export function ignoreMismatchedFields(actual: KiwiType, expected: KiwiType): void {
  const compared = new Map<KiwiType, Set<KiwiType>>()
  const pending: [KiwiType, KiwiType][] = [[actual, expected]]
  for (const [theirs, ours] of pending) {
    const partners = compared.get(theirs) ?? new Set()
    if (partners.has(ours)) continue
    compared.set(theirs, partners.add(ours))
    for (const [name, field] of theirs.fieldsByName) {
      const known = ours.fieldsByName.get(name)
      if (!known) continue
      if (valueKindOf(field) !== valueKindOf(known)) field.isIgnored = true
      else if (isRecordType(field.type) && isRecordType(known.type)) {
        pending.push([field.type, known.type])
      }
    }
  }
}

function isRecordType(type: KiwiField['type']): type is KiwiType {
  return typeof type !== 'string' && type.kind !== 'ENUM'
}

const NATIVE_VALUE_KINDS: Record<NativeType, string> = {
  bool: 'boolean',
  byte: 'byte',
  int: 'number',
  uint: 'number',
  float: 'number',
  string: 'string',
  int64: 'bigint',
  uint64: 'bigint',
}

function valueKindOf({ type, isArray }: KiwiField): string {
  const suffix = isArray ? '[]' : ''
  if (typeof type === 'string') return NATIVE_VALUE_KINDS[type] + suffix
  return (type.kind === 'ENUM' ? 'string' : 'record') + suffix
}

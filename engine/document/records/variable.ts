/*
 * Models variables that hold one value per mode and the collections that group them. A mode's
 * value is either concrete or an alias to another variable, and the guard at the end separates the
 * two.
 */
import type { Color } from './color'

export type VariableType = 'COLOR' | 'FLOAT' | 'BOOLEAN' | 'STRING'

/** Stands for the value of another variable. */
export interface VariableAlias {
  aliasId: string
}

export type ResolvedVariableValue = Color | number | boolean | string
export type VariableValue = ResolvedVariableValue | VariableAlias

export interface Variable {
  id: string
  name: string
  type: VariableType
  collectionId: string
  valuesByMode: Record<string, VariableValue>
  description: string
  hiddenFromPublishing: boolean
}

export interface VariableMode {
  modeId: string
  name: string
}

export interface VariableCollection {
  id: string
  name: string
  modes: VariableMode[]
  defaultModeId: string
  variableIds: string[]
}

export function isVariableAlias(value: unknown): value is VariableAlias {
  // `typeof null` is also 'object', hence the null check. A color is an object too, so only the
  // `aliasId` key tells an alias from it.
  return typeof value === 'object' && value !== null && 'aliasId' in value
}

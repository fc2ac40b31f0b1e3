/*
 * Describes an export and bounds its scale: 5000 becomes 1024, and 0 becomes 0.01.
 */
import { clamp } from './clamp'

export type ExportFormat = 'png' | 'jpg' | 'webp' | 'svg' | 'pdf'

export interface ExportSetting {
  scale: number
  format: ExportFormat
}

const MIN_EXPORT_SCALE = 0.01
const MAX_EXPORT_SCALE = 1024

export function clampExportScale(scale: number): number {
  return clamp(scale, MIN_EXPORT_SCALE, MAX_EXPORT_SCALE)
}

/*
 * Works out how large an SVG is and how its own coordinates are scaled and moved to fill that
 * size. readViewport reads the root's attributes into an SvgFit, and fitMatrix turns that into a
 * matrix. Boxes without an area are dropped on the way, so fitSpace doesn't divide by a zero width
 * or height.
 */
import { hasArea } from '../../../document/geometry/bounds'
import { Matrix3 } from '../../../document/geometry/matrix3'
import type { BoundsRect, Size } from '../../../document/records/point'
import { numberListAttribute, resolveLength } from './xml-elements'

const DEFAULT_SIZE: Size = { width: 24, height: 24 }

/** How the SVG's coordinate box maps into its size. */
export interface SvgFit {
  space: BoundsRect
  scaleX: number
  scaleY: number
  offsetX: number
  offsetY: number
}

export function readViewport(root: Element): { size: Size; fit: SvgFit } {
  const viewBox = readViewBox(root)
  // A percentage is relative to a container, which a placed file doesn't have.
  const stated = {
    width: resolveLength(root.getAttribute('width'), 0),
    height: resolveLength(root.getAttribute('height'), 0),
  }
  // One missing or percentage side resolves to 0, which discards the other stated side too.
  const { width, height } = hasArea(stated) ? stated : (viewBox ?? DEFAULT_SIZE)
  const size = { width, height }
  const space = viewBox ?? { x: 0, y: 0, ...size }
  return { size, fit: fitSpace(space, size, root.getAttribute('preserveAspectRatio') ?? '') }
}

export function fitMatrix({ space, scaleX, scaleY, offsetX, offsetY }: SvgFit): Matrix3 {
  // Applied from right to left: the corner of the space moves to the origin before scaling, so the
  // offsets are in target units.
  return Matrix3.multiply(
    Matrix3.translated(offsetX, offsetY),
    Matrix3.scaled(scaleX, scaleY),
    Matrix3.translated(-space.x, -space.y),
  )
}

function readViewBox(root: Element): BoundsRect | null {
  const numbers = numberListAttribute(root, 'viewBox')
  if (numbers?.length !== 4) return null
  const [x = 0, y = 0, width = 0, height = 0] = numbers
  const box = { x, y, width, height }
  return hasArea(box) ? box : null
}

function fitSpace(space: BoundsRect, target: Size, preserveAspectRatio: string): SvgFit {
  const scaleX = target.width / space.width
  const scaleY = target.height / space.height
  const tokens = preserveAspectRatio.split(/\s+/)
  if (tokens.includes('none')) return { space, scaleX, scaleY, offsetX: 0, offsetY: 0 }

  const alignment = tokens.find((token) => token.startsWith('x')) ?? 'xMidYMid'
  // A 20 by 10 viewBox in 160 by 160 has scales 8 and 16; without "slice" it takes 8, and
  // centering leaves 40 above.
  const scale = tokens.includes('slice') ? Math.max(scaleX, scaleY) : Math.min(scaleX, scaleY)
  return {
    space,
    scaleX: scale,
    scaleY: scale,
    offsetX: alignedOffset(alignment.slice(0, 4), target.width - space.width * scale),
    offsetY: alignedOffset(alignment.slice(4), target.height - space.height * scale),
  }
}

/**
 * With "slice" `extra` can be negative, which pushes the overflow out at the start.
 */
function alignedOffset(axisAlignment: string, extra: number): number {
  if (axisAlignment.endsWith('Mid')) return extra / 2
  return axisAlignment.endsWith('Max') ? extra : 0
}

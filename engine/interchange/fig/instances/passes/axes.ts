/** The node fields of each axis, so that a rule is written once for both. */
export const AXES = [
  { position: 'x', size: 'width', constraint: 'horizontalConstraint' },
  { position: 'y', size: 'height', constraint: 'verticalConstraint' },
] as const

export type Axis = (typeof AXES)[number]

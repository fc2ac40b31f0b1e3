import { type Color, opaqueBlack, type Rgb } from '../color'

// Sizes are in screen pixels unless noted. An opacity applies to `selectionColor`.

export const selectionColor: Readonly<Color> = { r: 0.23, g: 0.51, b: 0.96, a: 1 }
export const componentColor: Readonly<Rgb> = { r: 0.592, g: 0.278, b: 1 }
export const snapGuideColor: Readonly<Rgb> = { r: 1, g: 0, b: 0.56 }
export const parentOutlineOpacity = 0.5
export const containerOutlineOpacity = 0.6
export const dropTargetOpacity = 0.8
export const marqueeFillOpacity = 0.08
/** The knob's distance from the middle of the top edge. */
export const rotationKnobDistance = 24
export const tangentHandleKnobSize = 2.5
export const componentSetBorderWidth = 1.5
export const textSelectionColor: Readonly<Color> = { r: 0.26, g: 0.52, b: 0.96, a: 0.3 }
export const caretColor = opaqueBlack

export const rulerThickness = 20
export const rulerBackgroundColor: Readonly<Rgb> = { r: 0.14, g: 0.14, b: 0.14 }
export const rulerTickColor: Readonly<Rgb> = { r: 0.4, g: 0.4, b: 0.4 }
export const rulerTextColor: Readonly<Rgb> = { r: 0.55, g: 0.55, b: 0.55 }
export const rulerHighlightOpacity = 0.3
// These lengths are fractions of the ruler's thickness.
export const rulerMajorTickLength = 0.5
export const rulerMinorTickLength = 0.25
export const rulerTextBaseline = 0.65

export const paddingMarkerColor: Readonly<Color> = { r: 0.28, g: 0.64, b: 1, a: 0.82 }
export const paddingFillColor: Readonly<Color> = { r: 0.28, g: 0.64, b: 1, a: 0.1 }
export const spacingMarkerColor: Readonly<Color> = { r: 1, g: 0.32, b: 0.68, a: 0.78 }
export const spacingFillColor: Readonly<Color> = { r: 1, g: 0.32, b: 0.68, a: 0.1 }
export const layoutMarkerWidth = 1.5
// Hit distances of the auto layout hover, in page units.
export const paddingHitDepth = 20
export const spacingHitMargin = 12
export const layoutValueHitTolerance = 8

export const flashColor = selectionColor
export const aiActiveColor: Readonly<Rgb> = { r: 0.26, g: 0.52, b: 0.96 }
export const aiPulsePeriodMs = 1500
export const aiDoneColor: Readonly<Rgb> = { r: 0.16, g: 0.73, b: 0.36 }

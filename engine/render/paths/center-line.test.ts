/*
 * Checks that the outline of a quarter ring is reduced to one true arc along its middle, whichever
 * way the ring bends.
 */
import { expect, test } from 'vitest'
import { withOwned } from '../library/deletion'
import { loadGraphicsLibrary } from '../library/graphics-library'
import { makeDashedCenterLine } from './center-line'
import { pathDataToVectorNetwork } from './parse-path-data'

test.each([1, -1])(
  'the center line of a bent band is one arc (direction %i)',
  async (direction) => {
    const library = await loadGraphicsLibrary()
    // Six points at steps of 18 degrees, covering a quarter turn.
    const side = (radius: number) =>
      [0, 1, 2, 3, 4, 5].map((step) => {
        const angle = (direction * step * Math.PI) / 10
        return `${radius * Math.cos(angle)} ${radius * Math.sin(angle)}`
      })
    // The sides at radius 105 and 95 put the center line at radius 100.
    const band = pathDataToVectorNetwork(`M${[...side(105), ...side(95).reverse()].join('L')}Z`)
    withOwned((own) => {
      const path = own(makeDashedCenterLine(library, band))
      const contour = own(own(new library.ContourMeasureIter(path, false, 100)).next())!
      // The polyline through the same points would be 156.4 long.
      expect(contour.length()).toBeCloseTo(50 * Math.PI, 1)
      // Halfway is 45 degrees, where y is 70.7; its sign shows that the arc bends the right way.
      expect(contour.getPosTan(contour.length() / 2)[1]).toBeCloseTo(direction * 50 * Math.SQRT2, 1)
    })
  },
)

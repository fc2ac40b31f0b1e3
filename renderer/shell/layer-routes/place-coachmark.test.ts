/*
 * Checks the bubble's side, position and arrow for an 80 by 20 target at four places in the
 * window.
 */
import { expect, test } from 'vitest'
import { placeCoachmark } from './place-coachmark'

const WINDOW = { width: 1024, height: 700 }
const BUBBLE = { width: 320, height: 200 }

// In the second case the target's middle is at y 30, so the bubble would start at 30 - 100 = -70
// and is moved to 16; the arrow, at 30 - 16 = 14, is raised to 22.
test.each([
  ['beside a target in the left panel', [12, 300], { side: 'right', x: 110, y: 210, arrow: 100 }],
  ['at the top edge', [12, 20], { side: 'right', x: 110, y: 16, arrow: 22 }],
  ['under a target at the right edge', [900, 100], { side: 'bottom', x: 688, y: 138, arrow: 252 }],
  ['over a target in the lower right', [900, 600], { side: 'top', x: 688, y: 382, arrow: 252 }],
])('stands %s', (_, [left = 0, top = 0], place) => {
  const target = { left, top, width: 80, height: 20, right: left + 80, bottom: top + 20 }
  expect(placeCoachmark(target, BUBBLE, WINDOW)).toEqual(place)
})

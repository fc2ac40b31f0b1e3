/*
 * Draws underlined text for real and checks that the computed left edge lies no further right than
 * the leftmost ink.
 */
import { expect, test } from 'vitest'
import { renderText } from '../text/draw-text'
import { createTextResources, drawInk, inkBounds, textNode } from '../text/testing/text-fixture'
import { drawnBounds } from './drawn-bounds'

test('the bounds hold underlined text that extends to the left of its box', async () => {
  const resources = await createTextResources()
  const node = textNode('HHHHHH', {
    width: 50,
    textAutoResize: 'WIDTH_AND_HEIGHT',
    textAlignHorizontal: 'RIGHT',
    textDecoration: 'UNDERLINE',
  })
  // The shift by 300 keeps ink at negative x on the canvas; the comparison below adds the same
  // 300.
  const ink = drawInk(resources, (canvas, paint) => {
    canvas.translate(300, 0)
    renderText(resources, canvas, node, paint)
  })
  expect(300 + drawnBounds(resources, node).minX).toBeLessThanOrEqual(inkBounds(ink)!.minX)
})

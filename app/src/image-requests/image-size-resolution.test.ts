import { expect, test } from 'vitest'
import { resolveImagePlanSizeResolution } from './image-size-resolution'

test.each([
  ['16:9', '2K', 'gpt-image-1', '2560x1440'],
  ['016 : 9', ' 1k ', 'gpt-image-1', '1280x720'],
  ['16:9', '8K', 'gpt-image-1', '2560x1440'],
  ['21:9', '4K', 'flux', '6048x2592'],
  // A ratio outside the table gets the size with the nearest area, in steps of 16 pixels.
  ['7:5', '2K', 'flux', '2464x1760'],
  ['1:2', '1K', 'flux', '720x1440'],
  ['32:18', undefined, 'flux', '2816x1584'],
  ['1024 × 1536', '4K', 'flux', '1024x1536'],
  ['1000X999', '4K', 'flux', '1000x999'],
  // Sizes for gpt-image-2 are fitted to the model's limits.
  ['1:1', '4K', 'GPT-Image-2', '2880x2880'],
  ['16:9', '4K', 'gpt-image-2-vip', '3840x2160'],
  ['21:9', '4K', 'gpt-image-2', '3840x1632'],
  ['21:9', '1K', 'gpt-image-2', '1504x640'],
  ['512x512', '2K', 'gpt-image-2', '816x816'],
  ['810x810', '2K', 'gpt-image-2', ''],
  ['1000x3000', '2K', 'gpt-image-2', ''],
  ['9000x100', '2K', 'gpt-image-2', ''],
  ['9000x100', '2K', 'flux', ''],
  ['0x100', '2K', 'flux', ''],
  ['0:5', '2K', 'flux', ''],
  ['abc', '2K', 'flux', ''],
])('the plan size "%s" in %s for %s is "%s"', (planSize, tier, modelId, size) => {
  expect(resolveImagePlanSizeResolution(planSize, tier, modelId).size).toBe(size)
})

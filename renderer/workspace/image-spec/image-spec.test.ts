/*
 * Checks that incomplete or invalid stored specs become usable sizes and that image counts stay
 * within their bounds. Each table row gives a stored record and the size text expected after
 * normalization, where `undefined` stands for an automatic size. The last test covers counts,
 * including an "auto" target with and without a resolved number.
 */
import { expect, test } from 'vitest'
import type { StoredImageSpec } from '../../api/records/image-spec'
import { clampImageCount } from './clamp-image-values'
import { imageSpecSize, normalizeImageSpec, sameImageSpec } from './normalize-image-spec'
import { projectImageCount } from './project-image-count'

/**
 * Unknown parameters and the cast let a row hold values that the record type would reject, such as
 * the tier "8K".
 */
const spec = (tier: unknown, ratio: unknown, width?: unknown, height?: unknown) =>
  ({
    image_resolution_tier: tier,
    image_aspect_ratio: ratio,
    image_width: width,
    image_height: height,
  }) as StoredImageSpec

test.each<[string, StoredImageSpec | null, string | undefined]>([
  ['no record', null, '1440x2560'],
  ['unknown values', spec('8K', '7:5'), '1440x2560'],
  ['missing size', spec('1K', '21:9'), '1512x648'],
  ['null size', spec('1K', '4:5', null, null), '896x1120'],
  ['width too large and height missing', spec('4K', '1:1', 9000), '8192x4096'],
  ['too small', spec('2K', '16:9', 100, 100), '512x512'],
  ['a size that matches no ratio', spec('2K', '3:4', 1000, '1400.9'), '1000x1400'],
  ['custom size as strings', spec('2K', 'custom', '0', '20000'), '1x8192'],
  ['blank custom size', spec('4K', 'custom', ' ', ''), '1440x2560'],
  ['automatic', spec('2K', 'auto', 1200, 800), undefined],
])('normalizes a stored image spec: %s', (_, stored, size) => {
  const normalized = normalizeImageSpec(stored)
  expect(imageSpecSize(normalized)).toBe(size)
  // The raw record can be passed because `sameImageSpec` normalizes its second argument itself.
  expect(sameImageSpec(normalized, stored)).toBe(true)
})

test('normalizes image counts', () => {
  expect(clampImageCount('3.9')).toBe(3)
  // Zero is a valid number below the minimum, so it is clamped to 1; the fallback 5 is for values
  // that are not numeric, as in the next line.
  expect(clampImageCount(0, 5)).toBe(1)
  expect(clampImageCount('many', 5)).toBe(5)
  expect(clampImageCount(12, 1, 8)).toBe(8)
  expect(projectImageCount({ target_image_count: 'auto', resolved_target_image_count: 4 })).toBe(4)
  expect(projectImageCount({ target_image_count: 'auto', resolved_target_image_count: 0 })).toBe(1)
})

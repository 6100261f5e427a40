/*
 * Checks the size arithmetic alone, without canvas or image: one scale for both sides, set by the
 * tighter limit.
 */
import { expect, test } from 'vitest'
import { fitWithin } from './scaled-photo'

// In the last case the scale is 0.2, so height 1 would round to 0 without the minimum of 1.
test.each([
  ['a photo across', [4000, 3000], { maxWidth: 1600, maxHeight: 1600 }, [1600, 1200]],
  ['a photo upright', [3000, 4000], { maxWidth: 1600, maxHeight: 1600 }, [1200, 1600]],
  ['a long receipt, where only the width counts', [2000, 9000], { maxWidth: 1600 }, [1600, 7200]],
  ['a small picture, never blown up', [300, 200], { maxWidth: 1600, maxHeight: 1600 }, [300, 200]],
  ['a thin line keeps its one pixel', [8000, 1], { maxWidth: 1600 }, [1600, 1]],
])('%s', (_, [width, height], limits, [shownWidth, shownHeight]) => {
  expect(fitWithin(width, height, { ...limits, quality: 0.8 })).toEqual({
    width: shownWidth,
    height: shownHeight,
  })
})

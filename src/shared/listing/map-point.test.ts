/*
 * Checks how pasted links and typed coordinates become points in millionths of a degree, and which
 * error the rest give. The order of checks in the parser matters here, since several texts would
 * fit more than one outcome.
 */
import { expect, test } from 'vitest'
import { formatAccuracyMetres, parseMapPointText } from './map-point'

// The seventh decimal decides the rounding: -6.9147445 gives -6914745. In the sexagesimal row, 6 +
// 54/60 + 53.1/3600 is 6.91475, negative for S.
test.each([
  ['-6.914744, 107.609810', -6914744, 107609810, 'MANUAL'],
  ['-6,914744; 107,609810', -6914744, 107609810, 'MANUAL'],
  [' -6.9147445 107.60981049 ', -6914745, 107609810, 'MANUAL'],
  [`6°54'53.1"S 107°36'35.3"E`, -6914750, 107609806, 'MANUAL'],
  ['https://maps.example/place/X/@-6.1,106.1,17z/data=!3d-6.9!4d107.6', -6900000, 107600000, 'LINK'],
  ['geo:0,0?q=-6.9%2C+107.6', -6900000, 107600000, 'LINK'],
  ['https://peta.example/?mlat=-6.9&mlon=107.6#map=17/-6.1/106.1', -6900000, 107600000, 'LINK'],
  ['https://peta.example/#map=17/-6.1/106.1', -6100000, 106100000, 'LINK'],
  ['https://maps.example/%40-6.1%2c106.1,17z', -6100000, 106100000, 'LINK'],
])('%s is a point', (text, latE6, lngE6, source) => {
  expect(parseMapPointText(text, 'ID')).toEqual({ ok: true, latE6, lngE6, source })
})

// An empty country counts as Indonesia, hence SWAPPED; for MY the same text fails because 107
// exceeds 90. An undefined error means the point is accepted.
test.each([
  ['  ', 'ID', 'EMPTY'],
  ['Lihat https://maps.app.goo.gl/abc @-6.9,107.6', 'ID', 'SHORT_LINK'],
  ['https://maps.example/place/Bandung', 'ID', 'NO_POINT'],
  ['bandung', 'ID', 'INVALID'],
  ['0, 0', 'ID', 'INVALID'],
  ['107.609810, -6.914744', '', 'SWAPPED'],
  ['107.609810, -6.914744', 'MY', 'OUT_OF_RANGE'],
  ['13.7563, 100.5018', 'ID', 'OUTSIDE_INDONESIA'],
  ['0.5, 0', 'ID', 'OUTSIDE_INDONESIA'],
  ['13.7563, 100.5018', 'TH', undefined],
])('"%s" in "%s" is %s', (text, country, error) => {
  const parse = parseMapPointText(text, country)
  expect(parse.ok ? undefined : parse.error).toBe(error)
})

test('an accuracy is told in whole metres', () => {
  expect([12.5, 0.2, 1500].map(formatAccuracyMetres)).toEqual(['± 13 m', '± 0 m', '± 1.500 m'])
})

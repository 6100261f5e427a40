/*
 * Checks the set-up tables against each other for each built-in kind of group, because their codes
 * are plain strings that the compiler can't match.
 */
import { expect, test } from 'vitest'
import { builtInGroupKinds } from '../../shared/group-kinds'
import { defaultClasses, feeTemplates, fundTemplates } from './vivov-templates'

test('every fee offered at set-up has a price for each class and a fund to go to', () => {
  for (const { code: kind, memberKind } of builtInGroupKinds) {
    const classes = defaultClasses[kind]
    expect(classes.every(one => one.kind === memberKind)).toBe(true)
    for (const fee of feeTemplates[kind]) {
      // Compares lists, so prices must name the classes in the same order too.
      expect(Object.keys(fee.prices), fee.label).toEqual(classes.map(one => one.code))
      expect(
        fundTemplates[kind].map(fund => fund.code),
        fee.label,
      ).toContain(fee.fund)
    }
  }
})

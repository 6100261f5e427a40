/*
 * Reads the modifier options stored as JSON with a line and turns them into typed values. Content
 * that isn't a list gives no options, and damaged fields get defaults.
 */
import { isJsonObject, parseJsonObject } from '../../shared/json'
import type { ModifierOption } from '../cart'

/** The options that a sold or ordered line keeps. What names no option is skipped. */
export function parseModifierOptions(json: string | null): ModifierOption[] {
  const list = parseJsonObject(json)
  return Array.isArray(list)
    ? list.filter(isJsonObject).flatMap(option => parseModifierOption(option) ?? [])
    : []
}

function parseModifierOption(stored: Record<string, unknown>): ModifierOption | undefined {
  const text = (key: string) => (typeof stored[key] === 'string' ? stored[key] : null)
  // Fractions are cut off, so 12.7 becomes 12; a number stored as text counts as 0.
  const whole = (key: string) => (typeof stored[key] === 'number' ? Math.trunc(stored[key]) : 0)
  const optionId = text('optionId')
  if (optionId === null) return undefined
  return {
    optionId,
    groupName: text('groupName') ?? '',
    name: text('name') ?? '',
    priceDelta: whole('priceDelta'),
    componentVariantId: text('componentVariantId'),
    componentQtyMilli: whole('componentQtyMilli'),
  }
}

/*
 * Runs the layer stack against an imitated browser history and fake timers, so that each press,
 * tap and delay falls at a chosen millisecond. Each test opens or closes layers, lets time pass
 * and compares `showsAll()`: the contents from bottom to top, then the number of history entries.
 * That number may stay below what there is to take back after a press, until the next tap.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createLayers } from './layers'

/** A browser's history, which moves a moment after it was asked to, and then as far as all have asked. */
function aBrowser({ drawsIn = 5 } = {}) {
  let place = 0
  let onItsWay = 0
  const layers = createLayers({
    count: () => place,
    add: () => void place++,
    leave(steps) {
      // Nothing moves yet. A press within these 5 ms takes this step along and resets it to 0, so
      // the timer then moves nothing.
      onItsWay = -steps
      setTimeout(() => onItsWay && move(0), 5)
    },
  })
  const move = (steps: number) => {
    place += steps + onItsWay
    onItsWay = 0
    layers.historyMoved()
  }
  layers.watch(() => void setTimeout(layers.wereDrawn, drawsIn))
  // 500 ms outlast the 400 ms for which a surplus entry is kept, plus 5 ms each for drawing and
  // moving. The async variant also lets awaited answers go on.
  const settle = (ms = 500) => vi.advanceTimersByTimeAsync(ms)
  const press = async (steps: number) => {
    move(steps)
    await settle()
  }
  const tap = async () => {
    layers.used()
    await settle()
  }
  const showsAll = () => [
    layers
      .all()
      .map(layer => layer.content)
      .join(' '),
    place,
  ]
  return { layers, settle, press, tap, showsAll }
}

beforeEach(() => void vi.useFakeTimers())

test('the back button closes the topmost page only, without a result, however far the browser went', async () => {
  const { layers, settle, press, tap, showsAll } = aBrowser()
  const list = layers.push<string>(() => 'list')
  const form = layers.push<string>(() => 'form')
  await settle()
  // Goes from 2 entries to 0, yet closes only the form. Only the tap may add the 1 entry that the
  // list needs.
  await press(-2)
  await tap()
  expect(showsAll()).toEqual(['list', 1])
  expect(await form).toBeUndefined()
  await press(-1)
  expect(showsAll()).toEqual(['', 0])
  expect(await list).toBeUndefined()
})

test('a page that closes with its result gives the back button its place back', async () => {
  const { layers, settle, press, showsAll } = aBrowser()
  void layers.push(() => 'list')
  let save = (_: string) => {}
  const form = layers.push<string>(close => {
    save = close
    return 'form'
  })
  await settle()
  save('A7')
  // The form is no longer open, so this finds nothing to close and 'A7' stands. The next page
  // takes over the form's entry: the count stays 2.
  save('A8')
  void layers.push(() => 'detail')
  await settle()
  expect(await form).toBe('A7')
  expect(showsAll()).toEqual(['list detail', 2])
  await press(1)
  expect(showsAll()).toEqual(['list detail', 2])
  await press(-1)
  expect(showsAll()).toEqual(['list', 1])
})

// With two pages below, closing the form leaves 3 entries for 2 pages. Undrawn at 1500 ms, the
// press only uses up the third. At 407 ms the program's own step, begun at 405, is still under
// way: both together go from 3 to 1, which counts as one press and closes 'member' alone.
test.each([
  ['is still on screen', { drawsIn: 2000, after: 1500 }, ['board', 'member'], ['board member', 2]],
  ['is gone', { drawsIn: 5, after: 100 }, ['board', 'member'], ['board', 1]],
  [
    "is gone, in the moment of the program's own step",
    { drawsIn: 5, after: 407 },
    ['board', 'member'],
    ['board', 1],
  ],
  ['is gone, and nothing is left but to leave the program', { drawsIn: 5, after: 300 }, [], ['', 0]],
])('back is pressed as a form that closed by itself %s', async (_, { drawsIn, after }, below, shown) => {
  const { layers, settle, press, showsAll } = aBrowser({ drawsIn })
  for (const name of below) void layers.push(() => name)
  let save = () => {}
  void layers.push(close => {
    save = close
    return 'form'
  })
  await settle(2000)
  save()
  await settle(after)
  await press(-1)
  expect(showsAll()).toEqual(shown)
})

test('while the page loads anew, no step of its own ends that; with the next tap it has stayed', async () => {
  const { layers, settle, tap, showsAll } = aBrowser()
  let save = () => {}
  void layers.push(close => {
    save = close
    return 'form'
  })
  await settle()
  save()
  // Stops the timer that would leave the form's entry, and drawing starts no other: 1 entry stays
  // with nothing open.
  layers.stay()
  await settle(2000)
  expect(showsAll()).toEqual(['', 1])
  await tap()
  expect(showsAll()).toEqual(['', 0])
})

test('replacing keeps what is below; closing all ends every page', async () => {
  const { layers, settle, showsAll } = aBrowser()
  const list = layers.push(() => 'list')
  const form = layers.push(() => 'form')
  const detail = layers.replace(() => 'detail')
  await settle()
  expect(await form).toBeUndefined()
  expect(showsAll()).toEqual(['list detail', 2])
  layers.closeAll()
  await settle()
  expect(await Promise.all([list, detail])).toEqual([undefined, undefined])
  expect(showsAll()).toEqual(['', 0])
})

test('a step within the first page is taken after the pages above it, and only while it is there', async () => {
  const { layers, settle, press, showsAll } = aBrowser()
  const toFirstTab = vi.fn()
  layers.addFirstStep(toFirstTab)
  void layers.push(() => 'member')
  await press(-1)
  expect([showsAll(), toFirstTab.mock.calls.length]).toEqual([['', 1], 0])
  await press(-1)
  expect([showsAll(), toFirstTab.mock.calls.length]).toEqual([['', 0], 1])

  const drop = layers.addFirstStep(toFirstTab)
  drop()
  await settle()
  expect([showsAll(), toFirstTab.mock.calls.length]).toEqual([['', 0], 1])
})

test('a page that was filled in asks before the back button closes it, and not once it is saved', async () => {
  const { layers, settle, press, tap, showsAll } = aBrowser()
  let answer = (_?: true) => {}
  layers.askBeforeLeaving(async () => {
    const discards = layers.push<true>(close => {
      answer = close
      return 'question'
    })
    return (await discards) === true
  })
  void layers.push(() => 'form')
  const type = (before: string, now: string) => layers.noteChange(layers.all()[0], 'name', { before, now })
  type('', 'B')
  // Compared with the first `before`, '', and not with 'B': the field is as it was and needs no
  // extra entry.
  type('B', '')
  await settle()
  expect([layers.hasUnsaved(), showsAll()]).toEqual([false, ['form', 1]])

  type('', 'Budi')
  await settle()
  await press(-1)
  expect(showsAll()).toEqual(['form question', 1])
  // The unsaved name gave the form a second entry. The first press went from 2 to 1, so this one
  // still has an entry to use; it closes the question, which counts as a no.
  await press(-1) // in haste: the program is still open
  expect(showsAll()).toEqual(['form', 0])
  await tap()
  expect(showsAll()).toEqual(['form', 2])

  layers.back()
  layers.forgetChanges(layers.all()[0]) // what was on its way is saved
  await settle()
  expect(showsAll()).toEqual(['form', 1])
  type('Budi', 'Budiman')
  layers.back()
  answer(true)
  await settle()
  expect(showsAll()).toEqual(['', 0])
})

test('what is being saved can be left, but not lost: the question says so, and goes when it is over', async () => {
  const { layers, settle, press, tap, showsAll } = aBrowser()
  const questions: { isBeingSaved: boolean; leave: (_?: true) => void }[] = []
  layers.askBeforeLeaving(async isBeingSaved => {
    const leaves = await layers.push<true>(leave => {
      questions.push({ isBeingSaved, leave })
      return 'question'
    })
    return leaves === true
  })
  void layers.push(() => 'form')
  const [form] = layers.all()
  layers.noteChange(form, 'name', { before: '', now: 'Budi' })
  const isOver = layers.beginSaving(form)
  await settle()
  await press(-1)
  // The question spoke of a save under way, so it closes unanswered. The name is still unsaved,
  // hence 2 entries after the tap.
  isOver() // refused: the form stands as it was
  await tap()
  expect([showsAll(), layers.hasUnsaved()]).toEqual([['form', 2], true])

  layers.back()
  // With no save under way, a yes marks the form as discarded; during one, `isDiscarded` would
  // become false.
  questions.at(-1)!.leave(true)
  await settle()
  expect(questions.map(({ isBeingSaved }) => isBeingSaved)).toEqual([true, false])
  expect([showsAll(), form.isDiscarded]).toEqual([['', 0], true])
})

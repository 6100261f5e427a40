/*
 * Checks the imports and markup of one source file against the layers of the program. The path
 * alone decides the file's side: test, kit, screen, gathering or service. Each import is then
 * judged by the two sides it joins, and between services by their places in `rooms`. Everything
 * works on text with patterns, and each breach comes back as a sentence that says what to do.
 */
import { posix } from 'node:path'

/** From the cellar up: a service imports only from its own room and from those before it. */
export const rooms = [
  'shared',
  'platform',
  'core',
  'app',
  'documents',
  'group',
  'printing',
  'customers',
  'access',
  'maintenance',
  'cash',
  'sales',
  'catalog',
  'billing',
  'sync',
  'listing',
  'support',
  'dues/ledger',
  'dues/members',
  'dues/bills',
  'dues/cashbook',
  'dues/arisan',
  'dues/community',
  'dues/closings',
  'dues/two-phones',
  'setup',
  'sample',
  'dues/home',
  'shell',
]

/** What of the platform only the worker may open. */
const storage = /^platform\/(sqlite|storage|storage-pool|copies|files|device-values|key-store)$/
/**
 * Matches `react`, `react/jsx-runtime` and `icon:add`, but not a longer name such as
 * `react-extra`.
 */
const pageLibraries = /^(react|react-dom|@tanstack|icon)([/:]|$)/

const advice = {
  noRoom:
    'This folder has no place in the order of rooms. Give it the lowest that its imports allow, in scripts/rooms.mjs.',
  upward:
    'A service imports only from its own room and those before it. Move what both need down, or hand it in from above.',
  gathering:
    'Doors and answers/ gather for screens, and no service imports them. Move the rule that you need into a service.',
  page: "A service knows nothing of the page. Return the data through the feature's door.ts; what both sides need belongs in src/shared.",
  door: "The page asks through the door: useAnswer('feature', 'entry') to read, useAction('feature', 'entry') to write. From services it imports types only (import type).",
  kit: 'The kit knows no feature. Let the screen hand in what is its own.',
  library:
    'A screen is data and kit. What needs a library becomes a control of src/page, with its entry in the gallery.',
  look: 'A screen has no styles but for a thing that only it has, in a name.module.css beside it. Take the rest from src/page.',
  testId: 'Components take testId: a data-testid on them is lost without a word.',
  testing: 'src/testing is for tests, and no part of the program.',
}

/** What is out of order in one file, named by its path under src/. */
export function breachesOf(file, source) {
  // Imports carry no extension, so the file's own path loses its extension too.
  const path = file.replace(/\.tsx?$/, '')
  const side = sideOf(path)
  if (side === 'test') return []
  // Without a place no import can be compared, so this is the only breach told.
  if (side === 'service' && placeOf(path) < 0) return [advice.noRoom]
  const imports = importsOf(source).flatMap(({ name, typesOnly }) => {
    const breach = name.startsWith('.')
      ? checkImport(path, posix.join(posix.dirname(path), name), typesOnly)
      : checkLibrary(side, name, path)
    return breach ? [`'${name}': ${breach}`] : []
  })
  return side === 'screen' ? [...imports, ...checkMarkup(source)] : imports
}

/** Bare controls and styles belong to the kit, or to a screen that has a stylesheet of its own. */
function checkMarkup(source) {
  // An import of `./a.module.css` lifts the ban on bare controls and styles for the whole file.
  const hasOwnLook = /from '\.\/[\w-]+\.module\.css'/.test(source)
  const bare =
    !hasOwnLook &&
    /<(?:button|input|textarea|select|dialog|progress)\b|\bstyle=|\bclassName=["']/.exec(source)
  // `=>` is allowed inside the tag, or the arrow in `onClick={() => save()}` would end the search
  // before `data-testid`. Only capitalised tags count, since a plain element keeps the attribute.
  const lostId = /<[A-Z]\w*\s(?:[^<>]|=>)*?data-testid=/.test(source)
  return [bare && `'${bare[0]}': ${advice.look}`, lostId && advice.testId].filter(Boolean)
}

function checkImport(from, to, typesOnly) {
  // A path that leaves src/ has no side and isn't judged.
  if (to.startsWith('../')) return undefined
  const [side, other] = [sideOf(from), sideOf(to)]
  if (other === 'test') return advice.testing
  // The order of these cases matters. Types are free to the page, but not to services: there a
  // type import from a later room is still a breach.
  if (isOnPage(side)) return typesOnly ? undefined : checkPageImport(from, to)
  if (isOnPage(other)) return advice.page
  // A door may gather from later rooms too, so this comes before the places are compared.
  if (side === 'gathering') return undefined
  if (other === 'gathering') return advice.gathering
  // `core/ids` has place 2 and `billing/invoices` 13, so the first may not import the second.
  return placeOf(to) > placeOf(from) ? advice.upward : undefined
}

function checkPageImport(from, to) {
  const [side, other] = [sideOf(from), sideOf(to)]
  if (other === 'screen') return side === 'kit' ? advice.kit : undefined
  if (side === 'screen' && other === 'kit' && to.endsWith('.css')) return advice.look
  if (other === 'kit' || to.startsWith('shared/')) return undefined
  // The kit and `main` may open the platform directly, except for the storage modules.
  const opensPlatform = (side === 'kit' || from === 'main') && to.startsWith('platform/') && !storage.test(to)
  return opensPlatform ? undefined : advice.door
}

function checkLibrary(side, name, from) {
  if (!isOnPage(side)) return pageLibraries.test(name) ? advice.page : undefined
  return side === 'kit' || from === 'main' || /^(react$|icon:)/.test(name) ? undefined : advice.library
}

function sideOf(path) {
  // Tests come first, so that a test inside a `screens/` folder counts as a test.
  if (/^testing\/|\/testing$|\.(test|bench)$/.test(path)) return 'test'
  if (path.startsWith('page/')) return 'kit'
  if (path === 'main' || path.includes('/screens/')) return 'screen'
  // app/door is what doors are made of, and no feature's door.
  const isDoor = path.endsWith('/door') && path !== 'app/door'
  // A file directly under src/ other than `main` also gathers, and so needs no room.
  return isDoor || path.includes('/answers/') || !path.includes('/') ? 'gathering' : 'service'
}

const isOnPage = side => side === 'kit' || side === 'screen'

/**
 * The added slash keeps `cash` from matching `cashier/a`. A folder that isn't listed gives -1.
 */
const placeOf = path => rooms.findIndex(room => `${path}/`.startsWith(`${room}/`))

/** Imports, re-exports and `import()`. The formatter keeps them in a shape that a pattern can read. */
function importsOf(source) {
  // The names may spread over several lines, but a statement must begin its line and use single
  // quotes. `import { type A }` doesn't count as types only; `import type` does.
  const statements = /^(?:import|export) (type )?[\w\s{},*]*?(?:from )?'([^']+)'|\bimport\(\s*'([^']+)'/gm
  return [...source.matchAll(statements)].map(([, type, name, loaded]) => ({
    name: name ?? loaded,
    typesOnly: type !== undefined,
  }))
}

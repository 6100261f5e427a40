import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
// By their paths: the package's entry loads only in a bundler.
import { Hct } from '../node_modules/@material/material-color-utilities/hct/hct.js'
import {
  argbFromHex,
  hexFromArgb,
} from '../node_modules/@material/material-color-utilities/utils/string_utils.js'

const pathOf = path => fileURLToPath(new URL(path, import.meta.url))

/**
 * Works out each `--hct(hue, chroma, tone)` of a stylesheet; `seed` stands for that part of the sheet's `--seed`.
 * @returns {import('vite').Plugin}
 */
export const seedColours = () => ({
  name: 'seed-colours',
  enforce: 'pre',
  transform: {
    filter: { id: /\/tokens\.css$/ },
    handler(css) {
      const { hue, chroma, tone } = Hct.fromInt(argbFromHex(/--seed: (#\w+)/.exec(css)[1]))
      return css.replace(/--hct\((\w+), (\w+), (\d+|seed)\)/g, (_, ...parts) => {
        const numbers = [hue, chroma, tone].map((own, at) => (parts[at] === 'seed' ? own : Number(parts[at])))
        return hexFromArgb(Hct.from(...numbers).toInt())
      })
    },
  },
})

const drawings = pathOf('../node_modules/@material-symbols/svg-600/outlined')

/**
 * `import AddIcon from 'icon:add'`: any of Material's symbols by its name, as a component of one path.
 * @returns {import('vite').Plugin}
 */
export const icons = () => ({
  name: 'icons',
  resolveId: { filter: { id: /^icon:/ }, handler: id => `\0${id}` },
  load: {
    filter: { id: /^\0icon:/ },
    handler(id) {
      const file = `${drawings}/${id.split(':')[1]}.svg`
      if (!existsSync(file)) this.error(`There is no ${id.slice(1)}: the names are those in ${drawings}`)
      const [, path] = / d="([^"]+)"/.exec(readFileSync(file, 'utf8'))
      return `import { iconOf } from '/src/page/look/icon.tsx'\nexport default iconOf('${path}')`
    },
  },
})

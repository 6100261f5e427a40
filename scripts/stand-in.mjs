// Builds the program and serves it together with the stand-in server, to try several phones on one machine.
import { build, runnerImport } from 'vite'

const port = Number(process.env.PORT ?? 4174)
const outDir = 'node_modules/.stand-in'

process.env.VITE_API_BASE_ADDRESS = '/'
await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true } })

const load = async name => (await runnerImport(`./src/testing/server/${name}.ts`)).module
const { createStandIn } = await load('stand-in')
const { listen } = await load('listen')
await listen(createStandIn(), port, outDir)
console.log(
  `Open http://127.0.0.1:${port} in two browser profiles. The server forgets everything when it ends.`,
)

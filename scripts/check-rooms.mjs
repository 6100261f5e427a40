// Fails when a file of src/ imports against the order of the rooms, and says what to do instead.
import { readdirSync, readFileSync } from 'node:fs'
import { breachesOf } from './rooms.mjs'

const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter(file => /\.tsx?$/.test(file))

for (const file of files.map(file => file.replaceAll('\\', '/'))) {
  for (const breach of breachesOf(file, readFileSync(`src/${file}`, 'utf8'))) {
    console.error(`src/${file}: ${breach}`)
    process.exitCode = 1
  }
}

/// <reference types="vitest/config" />
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

// Tests run where the groups live: a day that begins at midnight there is still yesterday in UTC.
if (process.env.VITEST) process.env.TZ = 'Asia/Jakarta'

const sqliteEntry = fileURLToPath(
  new URL('./node_modules/@sqlite.org/sqlite-wasm/dist/index.mjs', import.meta.url),
)

export default defineConfig({
  plugins: [react()],
  worker: { format: 'es' },
  test: {
    // Under Node the package's default entry comes without durable storage: take the browser's.
    alias: { '@sqlite.org/sqlite-wasm': sqliteEntry },
    include: ['src/**/*.test.ts', 'src/**/*.test.tsx'],
  },
})

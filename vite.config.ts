/// <reference types="vitest/config" />
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { VitePWA } from 'vite-plugin-pwa'
import { withHashes } from './scripts/file-hashes.ts'
import { icons, seedColours } from './scripts/look-plugins.mjs'
import { regionsFile } from './scripts/regions-file.mjs'
import { channels, nextBuildNumber, release } from './scripts/release.ts'

// Tests run where the groups live: a day that begins at midnight there is still yesterday in UTC.
if (process.env.VITEST) process.env.TZ = 'Asia/Jakarta'
else process.env.VITE_BUILD_NUMBER ??= nextBuildNumber()

const sqliteEntry = fileURLToPath(
  new URL('./node_modules/@sqlite.org/sqlite-wasm/dist/index.mjs', import.meta.url),
)

/** Builds the service worker, and tells it which files the program has. */
const offline = VitePWA({
  strategies: 'injectManifest',
  srcDir: 'src',
  filename: 'sw.ts', // phones ask for their updates under this name: it must stay
  injectRegister: 'script-defer',
  manifest: {
    name: 'Lumeka Vivov',
    short_name: 'Vivov',
    description: 'Iuran dan kas kelompok, rapi dan terbuka',
    lang: 'id',
    display: 'standalone',
    background_color: '#312e81',
    theme_color: '#312e81',
    icons: [
      { src: 'icon-192.png', sizes: '192x192', type: 'image/png' },
      { src: 'icon-512.png', sizes: '512x512', type: 'image/png' },
      { src: 'icon-maskable.png', sizes: '512x512', type: 'image/png', purpose: 'maskable' },
    ],
  },
  injectManifest: {
    rollupFormat: 'iife',
    globPatterns: ['**/*.{html,js,css,wasm,svg,png,json}'],
    globIgnores: [
      ...channels.map(channel => `${channel}/**`), // the update feed must come from the site
      '**/sqlite3-opfs-async-proxy*', // belongs to a storage that is not used
    ],
  },
  integration: {
    beforeBuildServiceWorker({ injectManifest }) {
      injectManifest.manifestTransforms = [withHashes(injectManifest.globDirectory)]
    },
  },
})

export default defineConfig({
  base: './', // any folder of any host
  appType: 'mpa', // as on a static host, a file that isn't there is not found
  plugins: [react(), seedColours(), icons(), regionsFile(), release(), offline],
  worker: { format: 'es' },
  build: {
    target: ['chrome109', 'safari16.4', 'firefox114'],
    cssCodeSplit: false, // all styles together are a few kB
    chunkSizeWarningLimit: 1000,
  },
  test: {
    // Under Node the package's default entry comes without durable storage: take the browser's.
    alias: { '@sqlite.org/sqlite-wasm': sqliteEntry },
    globalSetup: 'scripts/test-folder.ts',
    testTimeout: 120_000, // a busy machine isn't a fault
    hookTimeout: 120_000,
    include: ['src/**/*.test.ts', 'src/**/*.test.tsx', 'scripts/*.test.ts'],
  },
})

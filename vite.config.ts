import type { AcceptedPlugin } from 'postcss'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import icons from 'unplugin-icons/vite'
import { defineConfig } from 'vite'
import { aesKey } from './server/settings.ts'

// The build reads the key that the local server shares; on a new machine it is made here.
aesKey()

/** 750rpx are the width of the phone frame, 100rpx are 1rem. Vant counts in px of a 375px screen. */
const phoneUnits: AcceptedPlugin = {
  postcssPlugin: 'phone-units',
  Declaration(declaration) {
    const ofVant = declaration.source?.input.file?.includes('/vant/')
    if (declaration.value.includes('rpx'))
      declaration.value = declaration.value.replace(/(\d+(?:\.\d+)?|\.\d+)rpx/g, (_, size) => `${+(size / 100).toFixed(4)}rem`)
    else if (ofVant && declaration.value.includes('px'))
      declaration.value = declaration.value.replace(/(\d+(?:\.\d+)?|\.\d+)px/g, (_, size) => size > 1 ? `${+(size / 50).toFixed(4)}rem` : `${size}px`)
  },
}

export default defineConfig({
  plugins: [vue(), icons({ compiler: 'vue3' })],
  resolve: {
    alias: { '@': fileURLToPath(new URL('src', import.meta.url)) },
  },
  css: { postcss: { plugins: [phoneUnits] } },
  worker: { format: 'es' },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
  build: { target: 'es2022', chunkSizeWarningLimit: 1500 },
  test: {
    include: ['src/**/*.test.ts', 'server/**/*.test.ts'],
    testTimeout: 20_000,
    // Tests that run two apps side by side need two stores.
    server: { deps: { inline: ['pinia'] } },
  },
} as Parameters<typeof defineConfig>[0])

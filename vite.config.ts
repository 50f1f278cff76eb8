import type { AcceptedPlugin } from 'postcss'
import type { Plugin, UserConfig } from 'vite'
import process from 'node:process'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import icons from 'unplugin-icons/vite'
import { defineConfig, loadEnv } from 'vite'
import { checkKey } from './server/settings.ts'
import { edge, inRem } from './src/common/rpx.ts'

/** The oldest web views that the app runs in; `capacitor.config.ts` tells the phones. */
const OLDEST = ['chrome89', 'safari16.4']

const SMALLEST_TYPE = '12px'

/** Sizes in rpx, as `src/common/rpx.ts` counts them. Vant counts in px of a 375px screen. */
const phoneUnits: AcceptedPlugin = {
  postcssPlugin: 'phone-units',
  Declaration(declaration) {
    const { prop, value, source } = declaration
    const ofVant = source?.input.file?.includes('/vant/')
    const isEdge = /^(?:min-)?(?:width|height)$/.test(prop)
    const inUnits = value.replace(ofVant ? /(\d+(?:\.\d+)?|\.\d+)px/g : /(\d+(?:\.\d+)?|\.\d+)rpx/g, (given, size) => {
      if (ofVant && size <= 1)
        return given
      return (isEdge ? edge : inRem)(size * (ofVant ? 2 : 1))
    })
    // Web views that don't know the height without a browser's bars have none.
    const before = declaration.prev()
    if (inUnits.includes('dvh') && !(before?.type === 'decl' && before.prop === prop))
      declaration.cloneBefore({ value: inUnits.replaceAll('dvh', 'vh') })
    const isType = inUnits !== value && /font-size|^--size-/.test(prop) && !value.startsWith('max(')
    declaration.value = isType ? `max(${SMALLEST_TYPE}, ${inUnits})` : inUnits
  },
}

/** Names every part of the app, so that a browser can fetch them before they are needed. */
const partsList: Plugin = {
  name: 'parts-list',
  enforce: 'post',
  generateBundle(_, bundle) {
    const parts = Object.keys(bundle).filter(name => /\.(?:js|css)$/.test(name))
    this.emitFile({ type: 'asset', fileName: 'parts.json', source: JSON.stringify(parts) })
  },
}

const config = {
  plugins: [vue(), icons({ compiler: 'vue3' }), partsList],
  resolve: {
    alias: { '@': fileURLToPath(new URL('src', import.meta.url)) },
  },
  css: { postcss: { plugins: [phoneUnits] } },
  worker: { format: 'es' },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
  build: { target: OLDEST, chunkSizeWarningLimit: 1500 },
  test: {
    include: ['src/**/*.test.ts', 'server/**/*.test.ts'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // Tests that run two apps side by side need two stores.
    server: { deps: { inline: ['pinia'] } },
  },
}

export default defineConfig(({ mode }) => {
  checkKey(loadEnv(mode, process.cwd()))
  return config as UserConfig
})

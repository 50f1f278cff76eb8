import type { AcceptedPlugin } from 'postcss'
import type { Plugin, UserConfig } from 'vite'
import { readdirSync } from 'node:fs'
import { extname } from 'node:path'
import process from 'node:process'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import icons from 'unplugin-icons/vite'
import { defineConfig, loadEnv, normalizePath } from 'vite'
import { ensureBuildHasServerKey } from './server/settings.ts'
import { rpxToCssSize, rpxToRem } from './src/common/rpx.ts'

/** The oldest supported web views. `minWebViewVersion` in `capacitor.config.ts` must match. */
const BUILD_TARGET = ['chrome89', 'safari16.4']

const MIN_FONT_SIZE = '12px'

/** Converts rpx as `src/common/rpx.ts` does. Vant's sizes are in px of a 375 px wide screen. */
const phoneUnits: AcceptedPlugin = {
  postcssPlugin: 'phone-units',
  Declaration(declaration) {
    const { prop, value, source } = declaration
    const isVant = source?.input.file?.includes('/vant/')
    const isSize = /^(?:min-)?(?:width|height)$/.test(prop)
    const inUnits = value.replace(isVant ? /(\d+(?:\.\d+)?|\.\d+)px/g : /(\d+(?:\.\d+)?|\.\d+)rpx/g, (given, size) => {
      if (isVant && size <= 1)
        return given
      return (isSize ? rpxToCssSize : rpxToRem)(size * (isVant ? 2 : 1))
    })
    // Fallback for web views without the unit `dvh`
    const before = declaration.prev()
    if (inUnits.includes('dvh') && !(before?.type === 'decl' && before.prop === prop))
      declaration.cloneBefore({ value: inUnits.replaceAll('dvh', 'vh') })
    const isFontSize = inUnits !== value && /font-size|^--size-/.test(prop) && !value.startsWith('max(')
    declaration.value = isFontSize ? `max(${MIN_FONT_SIZE}, ${inUnits})` : inUnits
  },
}

const STATIC_FILES = fileURLToPath(new URL('public/static', import.meta.url))

/** Lists all scripts, styles, icons and sounds of the build, so that browsers can load them before they are needed. */
const partsListPlugin: Plugin = {
  name: 'parts-list',
  enforce: 'post',
  generateBundle(_, bundle) {
    const parts = Object.keys(bundle).filter(name => /\.(?:js|css|wasm)$/.test(name))
    const files = readdirSync(STATIC_FILES, { recursive: true, encoding: 'utf8' }).filter(name => extname(name)).map(name => `static/${normalizePath(name)}`)
    this.emitFile({ type: 'asset', fileName: 'parts.json', source: JSON.stringify([...parts, ...files]) })
  },
}

/** The bundler reports slow plugins as warnings, which look like a failed build. */
const WITHOUT_TIMINGS = { checks: { bundlerTimings: false } }

const config = {
  plugins: [vue(), icons({ compiler: 'vue3' }), partsListPlugin],
  resolve: {
    alias: { '@': fileURLToPath(new URL('src', import.meta.url)) },
  },
  css: { postcss: { plugins: [phoneUnits] } },
  worker: { format: 'es', rolldownOptions: WITHOUT_TIMINGS },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
  build: { target: BUILD_TARGET, chunkSizeWarningLimit: 1500, rolldownOptions: WITHOUT_TIMINGS },
  test: {
    include: ['src/**/*.test.ts', 'server/**/*.test.ts'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // Tests that run two apps side by side need two instances of the store library.
    server: { deps: { inline: ['pinia'] } },
  },
}

export default defineConfig(({ mode }) => {
  ensureBuildHasServerKey(loadEnv(mode, process.cwd()))
  return config as UserConfig
})

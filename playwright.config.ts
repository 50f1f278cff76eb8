import { tmpdir } from 'node:os'
import process from 'node:process'
import { defineConfig } from '@playwright/test'

const port = Number(process.env.E2E_PORT ?? 8190)

export default defineConfig({
  testDir: 'e2e',
  timeout: 90_000,
  // A machine that has just started is slow at first.
  expect: { timeout: 20_000 },
  // The tests share one server and its world.
  workers: 1,
  retries: process.env.CI ? 1 : 0,
  forbidOnly: !!process.env.CI,
  reporter: [['list']],
  use: {
    baseURL: `http://localhost:${port}`,
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    hasTouch: true,
    trace: 'retain-on-failure',
    launchOptions: {
      executablePath: process.env.CHROMIUM || '/usr/bin/chromium',
      args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream', '--disable-background-networking'],
    },
  },
  webServer: {
    command: 'npx tsx server/main.ts',
    url: `http://localhost:${port}/`,
    env: { PORT: String(port), DIST: 'dist', WORLD: `${tmpdir()}/mivora-e2e-${port}` },
    reuseExistingServer: !process.env.CI,
    stdout: 'ignore',
  },
})

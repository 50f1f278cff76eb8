import type { CapacitorConfig } from '@capacitor/cli'
import { KeyboardResize } from '@capacitor/keyboard'
import { Style } from '@capacitor/status-bar'

const config: CapacitorConfig = {
  appId: 'app.mivora',
  appName: 'Mivora',
  webDir: 'dist',
  backgroundColor: '#F8F8F8',
  // Older web views can't run the app: `update.html` explains how to update. The build target in `vite.config.ts` must
  // match.
  android: { minWebViewVersion: 89 },
  server: { errorPath: 'update.html' },
  plugins: {
    // iOS applies this again after a camera or browser view was closed.
    StatusBar: { style: Style.Light },
    // `MainActivity` keeps the app clear of the keyboard, and of Android's bars where the page can't do that itself.
    SystemBars: { style: Style.Light, insetsHandling: 'disable' },
    Keyboard: { resize: KeyboardResize.None },
    // Encryption must be off: it isn't used, but with it a damaged keystore would make all databases unreadable.
    CapacitorSQLite: { iosDatabaseLocation: 'Library/CapacitorDatabase', androidIsEncryption: false, iosIsEncryption: false },
  },
}

export default config

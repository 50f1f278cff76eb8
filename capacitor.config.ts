import type { CapacitorConfig } from '@capacitor/cli'
import { KeyboardResize } from '@capacitor/keyboard'
import { Style } from '@capacitor/status-bar'

const config: CapacitorConfig = {
  appId: 'app.mivora',
  appName: 'Mivora',
  webDir: 'dist',
  backgroundColor: '#F8F8F8',
  // Older web views can't show the app; `update.html` tells how to get a newer one. `vite.config.ts` builds for this one.
  android: { minWebViewVersion: 89 },
  server: { errorPath: 'update.html' },
  plugins: {
    // An iPhone sets it again whenever a camera or browser view has closed.
    StatusBar: { style: Style.Light },
    Keyboard: { resize: KeyboardResize.None },
    // With encryption switched on, though unused, a broken keystore of the phone would lock every database.
    CapacitorSQLite: { iosDatabaseLocation: 'Library/CapacitorDatabase', androidIsEncryption: false, iosIsEncryption: false },
  },
}

export default config

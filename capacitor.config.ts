import type { CapacitorConfig } from '@capacitor/cli'
import { KeyboardResize } from '@capacitor/keyboard'

const config: CapacitorConfig = {
  appId: 'app.mivora',
  appName: 'Mivora',
  webDir: 'dist',
  backgroundColor: '#F8F8F8',
  plugins: {
    Keyboard: { resize: KeyboardResize.None },
    CapacitorSQLite: { iosDatabaseLocation: 'Library/CapacitorDatabase' },
  },
}

export default config

import type { CapacitorConfig } from '@capacitor/cli'

const config: CapacitorConfig = {
  appId: 'app.mivora',
  appName: 'Mivora',
  webDir: 'dist',
  backgroundColor: '#F8F8F8',
  plugins: {
    Keyboard: { resize: 'none' },
    CapacitorSQLite: { iosDatabaseLocation: 'Library/CapacitorDatabase' },
  },
}

export default config

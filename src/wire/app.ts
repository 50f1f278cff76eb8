export interface AppVersion {
  versionCode: number
  versionName: string
}

/** The newest package of a service that runs within the app */
export interface AppletInfo {
  version: number | string
  appletPath: string
}

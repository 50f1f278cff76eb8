/** Returns the address of the game site. The user's token is added only for HTTPS. */
export function createGameUrl(site: string, appType: number, token: string): string {
  return site.startsWith('https://') ? `${site}?${appType}${token}` : site
}

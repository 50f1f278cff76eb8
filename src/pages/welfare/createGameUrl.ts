/**
 * Returns the address of the game site with the app's type and the user's token. Both are left out without HTTPS,
 * because others could read the token.
 */
export function createGameUrl(site: string, appType: number, token: string): string {
  return site.startsWith('https://') ? `${site}?${appType}${token}` : site
}

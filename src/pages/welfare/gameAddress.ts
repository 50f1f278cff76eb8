/** The game site gets to know the user, but only where nobody on the way reads along. */
export function gameAddress(site: string, appType: number, token: string): string {
  return site.startsWith('https://') ? `${site}?${appType}${token}` : site
}

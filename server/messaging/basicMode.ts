/**
 * While `on`, the server supports only the required protocol, to test the app with such a server: backlogs have no
 * `until`, so confirming one confirms every waiting packet, and a repeated request runs again.
 */
export const basicMode = { on: false }

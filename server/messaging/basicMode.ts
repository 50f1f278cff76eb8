/**
 * While `on`, the server behaves like one without our additions to the protocol: backlogs have no `until`, so
 * confirming one confirms every waiting packet, and a repeated request runs again.
 */
export const basicMode = { on: false }

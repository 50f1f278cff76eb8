/**
 * While `on`, the server knows nothing that an app could do without: backlogs carry no name, so that whoever confirms
 * one confirms all that waits, seen or not, and a request that comes again is a new one.
 */
export const plainServer = { on: false }

/** `uuid`s of the messages being sent to the server */
export const sendingMessages = new Set<string>()

/**
 * Whether the app is sending the message right now. If not, but it's stored as `loading`, sending was interrupted
 * because the app was closed.
 */
export const isBeingSent = ({ uuid }: { uuid: string }): boolean => sendingMessages.has(uuid)

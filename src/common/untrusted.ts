/** Control characters that reverse the following text, so that "gpj.exe" would be displayed as "exe.jpg" */
const DIRECTION_MARKS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g

/** Removes incomplete characters (lone surrogates), which can't be encoded in URLs. */
export const removeLoneSurrogates = (text: string): string => text.replace(/\p{Surrogate}/gu, '')

/** Removes control characters from a name that could reverse the text after it. Returns '' if the name is missing. */
export const removeDirectionMarks = (name: string | null | undefined): string => (name ?? '').replace(DIRECTION_MARKS, '')

/** Maximum length of names, titles, URLs and other short texts */
export const MAX_SHORT_TEXT_LENGTH = 2000
/**
 * Shortens a text from another user to `MAX_SHORT_TEXT_LENGTH`, without cutting an emoji in half. Returns '' if the text
 * is missing.
 */
export const truncateToMaxLength = (text: string | null | undefined): string => removeLoneSurrogates((text ?? '').slice(0, MAX_SHORT_TEXT_LENGTH))

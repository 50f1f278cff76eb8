export interface VoiceContent {
  /** Name of the recording in the chats' file space */
  file: string
  /** Whole seconds, at least 1 */
  length: number
}

/** Longer voices have wider bubbles, and the first seconds count most. In px. */
export function voiceWidth(seconds: number): number {
  if (seconds < 2)
    return 38
  return seconds < 20 ? 38 + seconds * 3.6 : 106.39 + seconds * 1.8935
}

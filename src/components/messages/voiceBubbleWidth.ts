export interface VoiceContent {
  /** Name of the sound file on the server */
  file: string
  /** Duration in whole seconds, at least 1 */
  length: number
}

/** Returns the width of a voice message's bubble in px, which grows with its duration. */
export function getVoiceBubbleWidth(seconds: number): number {
  if (seconds < 2)
    return 38
  return seconds < 20 ? 38 + seconds * 3.6 : 106.39 + seconds * 1.8935
}

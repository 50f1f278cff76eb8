/** The results of the next voice-to-text requests, for trying things out. The server has no speech recognition. */
export const nextVoiceTexts: string[] = []

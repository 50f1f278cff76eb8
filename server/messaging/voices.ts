/**
 * The texts that the next voice-to-text requests return, set on the `/dev` panel. The server has no speech recognition.
 */
export const nextVoiceTexts: string[] = []

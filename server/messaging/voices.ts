/** Nobody here listens to voices: what the next ones say, for trying things out */
export const nextVoiceTexts: string[] = []

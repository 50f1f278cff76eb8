const CHINA_MS = 8 * 3_600_000

/** "2027-01-01 09:30:00", as records carry their time: that of China, wherever the server stands */
export const chinaTime = (time: number): string => new Date(time + CHINA_MS).toISOString().slice(0, 19).replace('T', ' ')

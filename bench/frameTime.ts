/**
 * One frame at 60 Hz. A change is drawn with the next frame, after a random wait of up to one frame. Benchmarks always
 * add a whole frame, so that this wait doesn't change results and very short times remain comparable.
 */
export const FRAME_MS = 1000 / 60

/** Generates the app's sounds: `npx tsx scripts/makeSounds.ts`. Writing mp3 files requires the command `lame`. */
import { Buffer } from 'node:buffer'
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/**
 * Has to exceed twice the highest frequency: the overtone of C6 is 1046.5 × 3.98, about 4165 Hz,
 * well below the limit of 11,025.
 */
const SAMPLE_RATE = 22_050

/**
 * `at` and `lasts` are seconds and `pitch` is in hertz. `lasts` sets how fast the tone fades:
 * after that time about 2 % of it is left.
 */
interface Note { at: number, pitch: number, loud?: number, lasts?: number }

/** Computes the sound of a wooden bell: the tone and a short overtone. */
function bellSample(time: number, pitch: number, lasts: number): number {
  // Rises over 4 ms, since a sudden start would click.
  const attack = Math.min(1, time / 0.004)
  const tone = Math.sin(2 * Math.PI * pitch * time) * Math.exp(-time / lasts * 4)
  // Fades to 5 % within 0.1 s however long the note lasts, which leaves only the strike bright.
  const overtone = Math.sin(2 * Math.PI * pitch * 3.98 * time) * Math.exp(-time * 30) * 0.35
  return attack * (tone + overtone)
}

function renderNotes(seconds: number, notes: Note[]): Float32Array {
  const samples = new Float32Array(Math.round(seconds * SAMPLE_RATE))
  for (const { at, pitch, loud = 0.3, lasts = 0.7 } of notes) {
    // Stops at twice `lasts`, where the tone is down to about 0.03 %, or at the end of the file.
    // Overlapping notes add up, and `toWav` limits the sum.
    for (let place = Math.round(at * SAMPLE_RATE), end = Math.min(samples.length, place + lasts * 2 * SAMPLE_RATE); place < end; place++)
      samples[place] += loud * bellSample(place / SAMPLE_RATE - at, pitch, lasts)
  }
  return samples
}

/** Two short clicks of filtered noise, like a camera shutter */
function renderShutter(): Float32Array {
  const samples = new Float32Array(0.16 * SAMPLE_RATE)
  let seed = 7
  let smooth = 0
  for (let place = 0; place < samples.length; place++) {
    // A random sequence with a fixed start, so each run gives the same sound.
    seed = seed * 16_807 % 2_147_483_647
    smooth += (seed / 1_073_741_823 - 1 - smooth) * 0.55
    const time = place / SAMPLE_RATE
    // The second click starts at 0.07 s, when the first has died away.
    const second = time - 0.07
    samples[place] = smooth * 0.7 * (Math.exp(-time * 160) + (second > 0 ? 0.8 * Math.exp(-second * 110) : 0))
  }
  return samples
}

/**
 * Writes a 44-byte header, then one channel of 16-bit samples, so each sample takes two bytes.
 */
function toWav(samples: Float32Array): Buffer {
  const file = Buffer.alloc(44 + samples.length * 2)
  file.write('RIFF', 0)
  file.writeUInt32LE(36 + samples.length * 2, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(SAMPLE_RATE, 24)
  file.writeUInt32LE(SAMPLE_RATE * 2, 28)
  file.writeUInt16LE(2, 32)
  file.writeUInt16LE(16, 34)
  file.write('data', 36)
  file.writeUInt32LE(samples.length * 2, 40)
  // Fades out the end, which would otherwise click.
  const fade = 0.02 * SAMPLE_RATE
  samples.forEach((sample, place) => {
    const end = Math.min(1, (samples.length - place) / fade)
    file.writeInt16LE(Math.round(Math.max(-1, Math.min(1, sample)) * end * 32_000), 44 + place * 2)
  })
  return file
}

const [G4, C5, D5, E5, G5, A5, C6] = [392, 523.25, 587.33, 659.25, 783.99, 880, 1046.5]
/**
 * Eight steps of 0.22 s end at 1.76 s, exactly where the closing C5 begins; its fading fills the
 * rest before the loop restarts.
 */
const ring = [C5, E5, G5, E5, A5, G5, E5, D5]

const sounds = {
  // The ringtone, which loops while a call is ringing
  'call.mp3': renderNotes(3.6, [
    ...ring.map((pitch, step) => ({ at: step * 0.22, pitch })),
    { at: 0, pitch: G4, loud: 0.15, lasts: 1.2 },
    { at: 0.88, pitch: C5, loud: 0.15, lasts: 1.2 },
    { at: 1.76, pitch: C5, loud: 0.25, lasts: 1.6 },
  ]),
  'msg.mp3': renderNotes(0.6, [{ at: 0, pitch: G5, lasts: 0.3 }, { at: 0.09, pitch: C6, lasts: 0.5 }]),
  'close.wav': renderNotes(0.5, [{ at: 0, pitch: G5, lasts: 0.3 }, { at: 0.12, pitch: C5, lasts: 0.4 }]),
  'camera.wav': renderShutter(),
  'livekit/meeting_other_joined.wav': renderNotes(0.5, [{ at: 0, pitch: C5, loud: 0.2, lasts: 0.25 }, { at: 0.1, pitch: E5, loud: 0.2, lasts: 0.4 }]),
  'livekit/meeting_other_left.wav': renderNotes(0.5, [{ at: 0, pitch: E5, loud: 0.2, lasts: 0.25 }, { at: 0.1, pitch: C5, loud: 0.2, lasts: 0.4 }]),
}

const folder = fileURLToPath(new URL('../public/static/music/', import.meta.url))
mkdirSync(`${folder}livekit`, { recursive: true })
for (const [name, samples] of Object.entries(sounds)) {
  // `lame` reads the WAV data from its standard input, and a failure stops the script.
  if (name.endsWith('.wav'))
    writeFileSync(folder + name, toWav(samples))
  else
    execFileSync('lame', ['--quiet', '-b', '48', '-', folder + name], { input: toWav(samples) })
}

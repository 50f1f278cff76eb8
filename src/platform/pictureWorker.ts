import type { PictureTools } from './resizePicture'
import { createQueue } from '@/common/flow/createQueue'
import { pictureTools } from './resizePicture'

export interface PictureRequest {
  name: keyof PictureTools
  given: unknown[]
}

export type PictureResponse = { drawn: Blob } | { failed: string }

/** Pictures are processed one after another, because large ones need much memory. */
const enqueue = createQueue()

globalThis.onmessage = async ({ data: { name, given }, ports: [asker] }: MessageEvent<PictureRequest>) => {
  const work = pictureTools[name] as (...given: unknown[]) => Promise<Blob>
  const answer: PictureResponse = await enqueue(() => work(...given)).then(drawn => ({ drawn }), error => ({ failed: String(error) }))
  asker.postMessage(answer)
}

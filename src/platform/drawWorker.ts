import type { Drawing } from './drawPicture'
import { turns } from '@/common/flow/turns'
import { drawing } from './drawPicture'

export interface DrawQuestion {
  name: keyof Drawing
  given: unknown[]
}

export type DrawAnswer = { drawn: Blob } | { failed: string }

/** One picture at a time: a large one fills a good part of a phone's memory. */
const inTurn = turns()

globalThis.onmessage = async ({ data: { name, given }, ports: [asker] }: MessageEvent<DrawQuestion>) => {
  const work = drawing[name] as (...given: unknown[]) => Promise<Blob>
  const answer: DrawAnswer = await inTurn(() => work(...given)).then(drawn => ({ drawn }), error => ({ failed: String(error) }))
  asker.postMessage(answer)
}

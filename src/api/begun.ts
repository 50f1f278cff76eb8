import type { Moment } from '@/common/time/time'
import { uniqueName } from '@/common/ids'
import { readMoment } from '@/common/time/time'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface Stored {
    /** What a user has begun to make, send or pay, and no answer has ended yet */
    [begun: `${number}_begun`]: Begun[]
  }
}

export interface Begun {
  what: string
  number: string
  /** Tells what was sent from something else; the content itself needn't be kept. */
  content: string
  mark: string
  /** The server's time of its first try */
  at: number
  /** The run of the app that waits for its answer; nobody does when it got lost. */
  by: string
  /** Where the user was */
  page: string
}

/** An earlier try, as the next one finds it */
export interface Earlier extends Begun {
  /** The next one is the same again, from the same page: nobody wants two. */
  isMeant: boolean
}

/** More than anybody leaves unanswered */
const MOST = 100
/** Servers tell whole seconds. */
const ROOM_MS = 2000
export const run = uniqueName()

export function digest(text: string): string {
  let [one, other] = [0xDEADBEEF, 0x41C6CE57]
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    one = Math.imul(one ^ code, 2654435761)
    other = Math.imul(other ^ code, 1597334677)
  }
  return (one >>> 0).toString(36) + (other >>> 0).toString(36) + text.length.toString(36)
}

export const markOf = (mark: string) => digest(mark.trim())

/** The forms of those who aren't signed in hold passwords: nothing of them is written down. */
let ofVisitors: Begun[] = []
export const begunBy = (owner?: number) => owner === undefined ? ofVisitors : getItem(`${owner}_begun`) ?? []

export function keepBegun(owner: number | undefined, begun: Begun[]): void {
  if (owner === undefined)
    ofVisitors = begun.slice(-MOST)
  else
    setItem(`${owner}_begun`, begun.slice(-MOST))
}

/** A list or a balance shows what came of it: who wants the same now wants it once more. `what` may be its first words. */
export function shown(what: string, isIt: (begun: Begun) => boolean = () => true): void {
  const owner = useUser().user?.id
  const all = begunBy(owner)
  const left = all.filter(one => !`${one.what} `.startsWith(`${what} `) || one.by === run || !isIt(one))
  if (left.length < all.length)
    keepBegun(owner, left)
}

/** Who takes something away has seen that it was there. */
export async function gone<Answer>(what: string, taken: Promise<Answer>): Promise<Answer> {
  const answer = await taken
  shown(what)
  return answer
}

/** What a user has published, as a list tells it; not every list tells when. */
export interface Published {
  text?: string
  createTime?: Moment
}

/** Asked where what came of a try can't be told from something alike */
export const PERHAPS = '刚才那次可能已经成功，要再来一次吗？'

/** It happened after something was begun. */
export const isSince = (time: Moment, { at }: Begun): boolean => readMoment(time) > at - ROOM_MS

/** It is known by this. */
export const isKnownBy = (text: string, { mark }: Begun): boolean => markOf(text) === mark

/** What the user has written is among these. One without a date may be older: it is good enough for a question. */
export const findIn = <One extends Published>(own: One[] = [], begun: Begun & Partial<Earlier>): One | undefined =>
  own.find(({ text = '', createTime = begun.isMeant === false ? begun.at : 0 }) => isKnownBy(text, begun) && isSince(createTime, begun))

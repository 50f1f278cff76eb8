import type { SceneName } from '../pictures/scenes'
import { randomBytes } from 'node:crypto'
import { DIRECTION, ROOM, SEATS, STREAM, VIEWERS } from '@/wire/live'
import { moveDiamonds } from '../bank/diamonds'
import { now } from '../clock'
import { drawnPicture } from '../pictures/drawn'
import { broadcasts } from '../world/live'
import { FOUNDERS } from './people'

const MINUTE = 60_000
const PURSE = 2000

/** On air from the start, so that a newcomer finds something to watch: films in the place of cameras */
const ON_AIR: [uid: number, title: string, cover: [SceneName, number], city: string, film: string, type: 0 | 1][] = [
  [6, '陪你看一会儿海', ['sea', 31], '杭州市', 'sea', ROOM.video],
  [20, '花田直播，风吹到哪里算哪里', ['field', 5], '昆明市', 'field', ROOM.video],
  [12, '夜里的城市，不睡的人', ['city', 12], '上海市', 'city', ROOM.video],
  [4, '晚安电台：今天过得怎么样', ['lamp', 3], '杭州市', 'sea', ROOM.voice],
]

export function seedLive(): void {
  FOUNDERS.forEach((_, at) => moveDiamonds(at + 1, PURSE, '新人礼包'))
  for (const [at, [uid, liveTitle, cover, cityName, film, type]] of ON_AIR.entries()) {
    const startTime = now() - (at * 17 + 9) * MINUTE
    broadcasts.add({
      uid,
      liveTitle,
      bgImg: `/file/album/${drawnPicture(...cover)}`,
      pname: '',
      cityName,
      adName: '',
      viewAuthority: VIEWERS.everybody,
      uidList: [],
      type,
      maxSeatCount: SEATS[type],
      extend: JSON.stringify({ direction: DIRECTION.portrait, streamType: STREAM.camera, imInfo: `${uid}${startTime}` }),
      version: 0,
      roomCode: randomBytes(9).toString('base64url'),
      giveNum: 120 + at * 77,
      password: '',
      passed: [],
      startTime,
      endTime: 0,
      film: `/file/album/${film}.mp4`,
    })
  }
}

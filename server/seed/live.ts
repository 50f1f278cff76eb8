import type { SceneName } from '../pictures/scenes'
import { randomBytes } from 'node:crypto'
import { formatChinaTime, startOfChinaDay } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { ROOM_TYPE, ROOM_VISIBILITY, SCREEN_DIRECTION, SEAT_COUNT, STREAM_SOURCE } from '@/wire/live'
import { changeDiamonds } from '../bank/diamonds'
import { now } from '../clock'
import { createScenePictureName } from '../pictures/defaultPicture'
import { foreshows } from '../world/foreshows'
import { broadcasts } from '../world/live'
import { MAIN_USERS } from './people'

const MINUTE = 60_000
const INITIAL_DIAMONDS = 2000

/** Live rooms that are always open, with videos in place of cameras, so that new users find something to watch */
const ON_AIR: [uid: number, title: string, cover: [SceneName, number], city: string, film: string, type: 0 | 1][] = [
  [6, '陪你看一会儿海', ['sea', 31], '杭州市', 'sea', ROOM_TYPE.video],
  [20, '花田直播，风吹到哪里算哪里', ['field', 5], '昆明市', 'field', ROOM_TYPE.video],
  [12, '夜里的城市，不睡的人', ['city', 12], '上海市', 'city', ROOM_TYPE.video],
  [4, '晚安电台：今天过得怎么样', ['lamp', 3], '杭州市', 'sea', ROOM_TYPE.voice],
]

export function seedLiveRoomsAndDiamonds(): void {
  MAIN_USERS.forEach((_, at) => changeDiamonds(at + 1, INITIAL_DIAMONDS, '新人礼包'))
  for (const [at, [uid, liveTitle, cover, cityName, film, type]] of ON_AIR.entries()) {
    const startTime = now() - (at * 17 + 9) * MINUTE
    broadcasts.add({
      uid,
      liveTitle,
      bgImg: `/file/album/${createScenePictureName(...cover)}`,
      pname: '',
      cityName,
      adName: '',
      viewAuthority: ROOM_VISIBILITY.everybody,
      uidList: [],
      type,
      maxSeatCount: SEAT_COUNT[type],
      extend: JSON.stringify({ direction: SCREEN_DIRECTION.portrait, streamType: STREAM_SOURCE.camera, imInfo: `${uid}${startTime}` }),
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
  // Tomorrow at 20:30
  const openAt = startOfChinaDay(now() + DAY_MS) + 20.5 * 60 * MINUTE
  foreshows.add({ userId: 6, openRoomTime: formatChinaTime(openAt), repeatTime: '0', expirationTime: formatChinaTime(openAt + 7 * DAY_MS), foreshowContent: '一起画一棵秋天的树' })
}

import type { Routes } from '../../kernel'
import { randomBytes } from 'node:crypto'
import { ROOM_TYPE, ROOM_VISIBILITY, SEAT_COUNT } from '@/wire/live'
import { now } from '../../clock'
import { creditBroadcastEarnings } from '../../live/income'
import { createScenePictureName } from '../../pictures/defaultPicture'
import { broadcasts, broadcastViewers, currentBroadcastOf } from '../../world/live'
import { users } from '../../world/people'

const addBroadcast = (uid: number, liveTitle: string, endTime: number) => broadcasts.add({
  uid,
  liveTitle,
  bgImg: `/file/album/${createScenePictureName('hills', uid)}`,
  lat: undefined,
  lng: undefined,
  pname: '浙江省',
  cityName: '杭州市',
  adName: '',
  viewAuthority: ROOM_VISIBILITY.everybody,
  uidList: [],
  type: ROOM_TYPE.video,
  maxSeatCount: SEAT_COUNT[ROOM_TYPE.video],
  extend: JSON.stringify({ direction: 1, streamType: 0, imInfo: `room_${uid}`, isBanMute: false }),
  version: 0,
  roomCode: randomBytes(9).toString('base64url'),
  giveNum: 0,
  password: '',
  passed: [],
  startTime: now() - 3600_000,
  endTime,
  film: '/file/album/sea.mp4',
})

/** Adds sample broadcasts: running ones to the live hall, and finished ones with earnings from gifts. */
export function sampleBroadcastRoutes({ open }: Routes) {
  /** Adds a finished broadcast in which the user received gifts worth `diamonds`, and credits the earnings. */
  open.post('/dev/liveIncome', ({ fields }) => {
    const uid = fields.number('userId')
    const broadcast = addBroadcast(uid, '昨晚的直播', now())
    broadcastViewers.add({ broadcast: broadcast.id, uid: uid === 2 ? 3 : 2, diamonds: fields.number('diamonds') })
    creditBroadcastEarnings(broadcast)
  })
  /** Starts `count` live rooms that play a recorded video, each with another user as anchor. */
  open.post('/dev/liveRooms', ({ fields }) => {
    const possibleAnchors = users.all().filter(({ id }) => id > 3 && !currentBroadcastOf(id))
    possibleAnchors.slice(0, fields.number('count')).forEach(({ id }) => addBroadcast(id, `${fields.text('title', '直播')}${id}`, 0))
  })
}

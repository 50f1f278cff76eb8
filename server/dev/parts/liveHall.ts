import type { Routes } from '../../kernel'
import { randomBytes } from 'node:crypto'
import { ROOM, SEATS, VIEWERS } from '@/wire/live'
import { now } from '../../clock'
import { payAnchor } from '../../live/income'
import { drawnPicture } from '../../pictures/drawn'
import { broadcasts, roomOf, visits } from '../../world/live'
import { users } from '../../world/people'

const room = (uid: number, liveTitle: string, endTime: number) => broadcasts.add({
  uid,
  liveTitle,
  bgImg: `/file/album/${drawnPicture('hills', uid)}`,
  lat: undefined,
  lng: undefined,
  pname: '浙江省',
  cityName: '杭州市',
  adName: '',
  viewAuthority: VIEWERS.everybody,
  uidList: [],
  type: ROOM.video,
  maxSeatCount: SEATS[ROOM.video],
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

export function liveHall({ open }: Routes) {
  /** A broadcast of somebody that has ended, and what it was given */
  open.post('/dev/liveIncome', ({ fields }) => {
    const uid = fields.number('userId')
    const broadcast = room(uid, '昨晚的直播', now())
    visits.add({ broadcast: broadcast.id, uid: uid === 2 ? 3 : 2, diamonds: fields.number('diamonds') })
    payAnchor(broadcast)
  })
  /** Rooms on air that the server plays */
  open.post('/dev/liveRooms', ({ fields }) => {
    const free = users.all().filter(({ id }) => id > 3 && !roomOf(id))
    free.slice(0, fields.number('count')).forEach(({ id }) => room(id, `${fields.text('title', '直播')}${id}`, 0))
  })
}

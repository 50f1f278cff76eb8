/*
 * Runs addRobot with the server, database and picture tools mocked, and checks the picture that
 * reaches uploadRobotLogo. The downscaling in between isn't mocked, so the asserted size is the
 * one it calculates for a 4000 × 3000 photo.
 */
import { expect, it, vi } from 'vitest'
import { uploadRobotLogo } from '@/api/account'
import { MAX_AVATAR_PIXELS } from '@/wire/upload'
import { addRobot } from './robots'

vi.mock('@/api/account', () => ({ robotCreate: async () => ({ data: { id: 7 } }), uploadRobotLogo: vi.fn(async () => {}) }))
vi.mock('@/data/people/groups')
vi.mock('@/db/currentDatabase', () => ({ database() {} }))
vi.mock('@/frame/overlays')
vi.mock('@/platform/pictureSize', () => ({ readPictureSize: async () => ({ width: 4000, height: 3000 }) }))
// Returns an empty blob that carries the requested width and height, which the test reads back
// through its cast.
vi.mock('@/platform/resizePicture', () => ({ pictureTools: { copy: async (_: Blob, width: number, height: number) => Object.assign(new Blob(), { width, height }) } }))

it('compresses a photo to the size that the server accepts for avatars', async () => {
  await addRobot({ groupId: 1, name: '天气', webhook: '' }, new Blob(['photo']))
  const { width, height } = vi.mocked(uploadRobotLogo).mock.calls[0][1] as unknown as { width: number, height: number }
  expect(width * height).toBeLessThanOrEqual(MAX_AVATAR_PIXELS)
  // Two digits tolerate a difference below 0.005, which leaves room for rounding to whole pixels.
  expect(width / height).toBeCloseTo(4 / 3, 2)
})

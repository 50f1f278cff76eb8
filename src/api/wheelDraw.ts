import type { WheelActivity, WheelReply } from '@/wire/wheelDraw'
import { ajax } from './client'

/** The user's own activity, when it may be opened */
export const getPerCheck = () => ajax<WheelReply<WheelActivity>>({ url: '/wheelDraw/perCheck', isJson: true, needToken: true, quiet: true })

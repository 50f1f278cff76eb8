/*
 * Checks how message content is turned into what people see: meeting cards, voice bubble widths,
 * notices with markup and masked words.
 */
import { expect, it, vi } from 'vitest'
import { formatMeetingCard, parseMeetingCard } from '@/common/meetingCard'
import { markupToText } from '@/common/texts/markup'
import { maskOffensiveWords } from '../writing/maskOffensiveWords'
import { getVoiceBubbleWidth } from './voiceBubbleWidth'

it('parses a meeting invitation with commas in its title, and shows its time in the local time zone', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  // 18:00 in Los Angeles (UTC-8) is 02:00 UTC on the next day, so the text, written for UTC+8,
  // says 10:00 on the 9th; parsing turns it back into local time.
  const text = formatMeetingCard('周会, 第二部分, 会议号: 1', '123456', new Date('2026-01-08T18:00').getTime())
  expect(text).toBe('周会, 第二部分, 会议号: 1, 会议号: 123456, 时间: 2026-01-09 10:00')
  expect(parseMeetingCard(text)).toEqual({ title: '周会, 第二部分, 会议号: 1', number: '123456', time: '2026-01-08 18:00' })
  expect(parseMeetingCard('只有标题')).toBeUndefined()
  vi.unstubAllEnvs()
})

it('shows longer voice messages in wider bubbles', () => {
  // The formula changes at 20 seconds: 19 gives 38 + 68.4, but 20 gives 106.39 + 37.87, hence the
  // step from 106 to 144.
  expect([1, 10, 19, 20, 60].map(seconds => Math.round(getVoiceBubbleWidth(seconds)))).toEqual([38, 74, 106, 144, 220])
})

it('converts notices with markup to plain text', () => {
  // Entities are decoded once only: `&amp;nbsp;` ends as the literal text `&nbsp;`, not as a
  // space.
  expect(markupToText('<div>构建失败&nbsp;<span style="color:red">a &lt; b</span></div><div>查看&amp;nbsp;<br/>日志</div>')).toBe('构建失败\u00A0a < b\n查看&nbsp;\n日志')
  expect(markupToText('<img src=x onerror=alert(1)>')).toBe('<img src=x onerror=alert(1)>')
})

it('masks offensive words but keeps emojis and URLs intact', () => {
  expect(maskOffensiveWords('{微笑}傻逼 https://example.com/傻逼\n傻逼')).toBe('{微笑}** https://example.com/**\n**')
  expect(maskOffensiveWords('裸聊{哈哈}')).toBe('**{哈哈}')
})

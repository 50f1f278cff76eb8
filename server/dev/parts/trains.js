/**
 * Draws the panel's railway controls: buttons that set the pace or the next failure, and a button
 * for each text message that still has to be sent, fetched again every three seconds.
 */
export const title = '火车票'

const PACES = [['每步3秒', 3000], ['每步0.3秒', 300], ['每步30秒', 30_000]]
const FAILURES = [['占座失败一次', 'hold'], ['出票失败一次', 'issue'], ['退票失败一次', 'refund']]

const HINT = '12306账号：任意用户名，密码至少6位。身份证：任意18位数字。'

export function draw(section, { ask, element, say }) {
  const buttons = (choices, name) => element('div', { className: 'row' }, ...choices.map(([textContent, value]) => element('button', {
    textContent,
    onclick: async () => {
      // Sends just the pressed setting; the server keeps the other one.
      await ask('trains', { [name]: value })
      say('好了')
    },
  })))
  const checks = element('div', {})
  const show = async () => {
    const { checks: open } = await ask('trains')
    checks.replaceChildren(...open.map(({ code, mobile }) => element('button', {
      textContent: `用${mobile}发送${code}至12306`,
      onclick: async () => {
        await ask('trains/sms', { code })
        await show()
        say('已发送')
      },
    })))
  }
  section.append(element('p', { textContent: HINT }), buttons(PACES, 'stepMs'), buttons(FAILURES, 'fails'), checks)
  show()
  // Skips hidden pages, and ignores a failed poll because the next one tries again.
  setInterval(() => document.hidden || show().catch(() => {}), 3000)
}

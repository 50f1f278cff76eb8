/**
 * Shows the server's time and offers buttons that move it forward by the milliseconds in `STEPS`.
 */
export const title = '服务器时间'

const STEPS = [['30分钟', 30 * 60_000], ['1小时', 3600_000], ['1天', 24 * 3600_000], ['3天', 72 * 3600_000]]

export function draw(section, { ask, element, say }) {
  const shown = element('p')
  const show = async () => shown.textContent = new Date(await ask('clock')).toLocaleString('zh-CN')
  section.append(shown, element('div', { className: 'row' }, ...STEPS.map(([name, ms]) => element('button', {
    textContent: `拨快${name}`,
    onclick: async () => {
      await ask('clock', { ms })
      await show()
      say('好了')
    },
  }))))
  show()
  // A hidden tab skips the request, and a failed one is dropped because the next tick tries again.
  setInterval(() => document.hidden || show().catch(() => {}), 10_000)
}

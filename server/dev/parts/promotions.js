export const title = '转盘与广告'

export function draw(section, { ask, element, say }) {
  const userId = element('input', { className: 'short', type: 'number', value: 1, ariaLabel: '用户ID' })
  const prize = element('input', { className: 'wide', placeholder: '神龙卡，或 8', ariaLabel: '下次奖品' })
  const act = (textContent, path, body) => element('button', { textContent, onclick: () => ask(path, body()).then(() => say('好了')) })
  section.append(
    element('div', { className: 'row' }, prize, act('下次抽中', 'prize', () => ({ value: prize.value }))),
    element('div', { className: 'row' }, userId, act('加10次', 'spins', () => ({ userId: userId.value })), act('10秒后结束', 'wheelEnds', () => ({ userId: userId.value }))),
    element('div', { className: 'row' }, act('广告奖励晚3秒到', 'advertisements', () => ({ delay: 3000 })), act('立即到', 'advertisements', () => ({ delay: 0 }))),
  )
}

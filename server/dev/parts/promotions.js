/**
 * Sets up the prize wheel and the advertisement rewards for a test: the next prize, extra spins,
 * an early end and a delayed reward.
 */
export const title = '转盘与广告'

export function draw(section, { ask, element, say, personChoice }) {
  const who = personChoice()
  const prize = element('input', { className: 'wide', placeholder: '神龙卡，或 8', ariaLabel: '下次奖品' })
  const act = (textContent, path, body) => element('button', { textContent, onclick: async () => ask(path, await body()).then(() => say('好了')) })
  // The spin and end buttons send only the user, so the 10 spins and 10 seconds in their labels
  // come from the server's defaults and must be changed in both places.
  section.append(
    element('div', { className: 'row' }, prize, act('下次抽中', 'prize', () => ({ value: prize.value }))),
    element('div', { className: 'row' }, who.select, act('加10次', 'spins', async () => ({ userId: await who.chosen() })), act('10秒后结束', 'wheelEnds', async () => ({ userId: await who.chosen() }))),
    element('div', { className: 'row' }, act('广告奖励晚3秒到', 'advertisements', () => ({ delay: 3000 })), act('立即到', 'advertisements', () => ({ delay: 0 }))),
  )
}

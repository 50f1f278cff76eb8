export const title = '直播大厅'

export function draw(section, { ask, element, say }) {
  const act = (textContent, path, body) => element('button', { textContent, onclick: () => ask(path, body()).then(() => say('好了')) })
  const userId = element('input', { className: 'short', type: 'number', value: 1, ariaLabel: '用户ID' })
  section.append(element('div', { className: 'row' }, userId, act('收到625钻石', 'liveIncome', () => ({ userId: userId.value, diamonds: 625 })), act('45个直播间', 'liveRooms', () => ({ count: 45, title: '露营' }))))
}

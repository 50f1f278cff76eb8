/**
 * Creates sample live data: gift earnings for the chosen user, or a batch of rooms.
 */
export const title = '直播大厅'

export function draw(section, { ask, element, say, personChoice }) {
  // `body` runs at the click and may be async, so it can wait for the chosen user.
  const act = (textContent, path, body) => element('button', { textContent, onclick: async () => ask(path, await body()).then(() => say('好了')) })
  const who = personChoice()
  section.append(element('div', { className: 'row' }, who.select, act('收到625钻石', 'liveIncome', async () => ({ userId: await who.chosen(), diamonds: 625 })), act('45个直播间', 'liveRooms', () => ({ count: 45, title: '露营' }))))
}

export const title = '直播'

export function draw(section, { ask, element, say }) {
  const who = element('input', { type: 'number', value: 1, min: 1, title: 'Mivora号' })
  const change = (textContent, wish) => element('button', {
    textContent,
    onclick: async () => {
      const { name, isSuperUser, imGrade } = await ask('live', { userId: Number(who.value), ...wish })
      say(`${name}：等级${imGrade}${isSuperUser ? '，超管' : ''}`)
    },
  })
  section.append(who, element('div', { className: 'row' }, change('等级25', { grade: 25 }), change('设为超管', { isSuperUser: true }), change('取消超管', { isSuperUser: false })))
}

/**
 * Changes the chosen user's live grade or super user role and reports the resulting state.
 */
export const title = '直播'

export function draw(section, { ask, element, say, personChoice }) {
  const who = personChoice()
  const change = (textContent, wish) => element('button', {
    textContent,
    onclick: async () => {
      // Each button sends just its own wish. The server fills in the stored value for the other
      // property, so setting grade 25 keeps the super user role.
      const { name, isSuperUser, imGrade } = await ask('live', { userId: await who.chosen(), ...wish })
      say(`${name}：等级${imGrade}${isSuperUser ? '，超管' : ''}`)
    },
  })
  section.append(element('div', { className: 'row' }, who.select), element('div', { className: 'row' }, change('等级25', { grade: 25 }), change('设为超管', { isSuperUser: true }), change('取消超管', { isSuperUser: false })))
}

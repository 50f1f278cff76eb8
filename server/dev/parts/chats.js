/**
 * Offers two chat test tools: one queues the text for a voice message conversion, the other bans
 * or restores a group chosen from the server's list.
 */
export const title = '语音和群聊'

export function draw(section, { ask, element, say, choice }) {
  const words = element('input', { className: 'wide', ariaLabel: '下一条语音的文字', placeholder: '下一条语音“转文字”的结果', required: true })
  const group = choice('请选择群聊', async () =>
    (await ask('groups')).map(({ id, name, banned }) => ({ value: id, textContent: `${name || '群聊'}  ID ${id}${banned ? '（已停用）' : ''}` })))
  const ban = (textContent, banned) => element('button', {
    textContent,
    onclick: async () => {
      // `chosen` is awaited at click time, so one pair of buttons serves whichever group is
      // selected then. The server compares `banned` with the text 'true'.
      await ask('banGroup', { groupId: await group.chosen(), banned })
      say('好了，重新打开聊天后生效')
    },
  })
  section.append(
    element('form', { onsubmit: async (event) => {
      event.preventDefault()
      await ask('voice', { text: words.value })
      words.value = ''
      say('好了')
    } }, words, element('button', { textContent: '设置' })),
    element('div', { className: 'row' }, group.select, ban('停用', true), ban('恢复', false)),
  )
}

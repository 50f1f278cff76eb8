/**
 * Lists merchant applications that wait for review and lets a developer approve or refuse each
 * one. The list is polled, and a decision posts to the server and then polls at once, so the
 * decided entry disappears.
 */
export const title = '线下商户审核'

export function draw(section, { ask, element, say }) {
  const list = element('ul')
  section.append(list)
  let drawn = ''

  // An empty `auditIdea` approves and any other text refuses. The refuse button therefore replaces
  // a blank reason with a standard one, as a blank would otherwise approve.
  async function decide(id, auditIdea) {
    await ask('merchants', { id, auditIdea })
    say('好了')
    await show()
  }

  async function show() {
    const waiting = await ask('merchants')
    // Keeps a reason that is being typed.
    const ids = waiting.map(({ id }) => id).join()
    // With nothing waiting, `ids` is '' and equals the initial `drawn`. The check for children
    // lets that first call through, so the empty notice appears.
    if (ids === drawn && list.children.length)
      return
    drawn = ids
    list.replaceChildren(...waiting.map(({ id, storeName, owner, about, introduce, pictures }) => {
      const reason = element('input', { className: 'wide', placeholder: '不通过的原因', ariaLabel: `不通过${storeName}的原因` })
      return element(
        'li',
        {},
        element('b', {}, `${storeName}（${owner}）`),
        element('p', {}, about),
        element('p', {}, introduce),
        element('div', { className: 'row' }, ...pictures.map(src => element('a', { href: src, target: '_blank' }, element('img', { src, alt: '', width: 56, height: 42 })))),
        element(
          'div',
          { className: 'row' },
          element('button', { textContent: '通过', onclick: () => decide(id, '') }),
          reason,
          element('button', { textContent: '不通过', onclick: () => decide(id, reason.value.trim() || '资料不完整，请补充后重新提交') }),
        ),
      )
    }), ...waiting.length ? [] : [element('li', { className: 'empty' }, '等待审核的入驻申请会显示在这里')])
  }

  show()
  setInterval(() => document.hidden || show().catch(() => {}), 3000)
}

/**
 * Plays the part of a phone's calendar for the app. Messages posted to this window add or remove
 * events, and the list is sorted by start, saved in session storage and redrawn.
 */
export const title = '手机日历'

/** Kept in this browser tab, because a phone's calendar also outlives the app and sign-outs. */
const KEY = 'calendar of the panel'

export function draw(section, { element }) {
  const list = element('ul')
  section.append(list)
  let events = JSON.parse(sessionStorage.getItem(KEY) ?? '[]')

  function show() {
    // Saving happens with each redraw, so callers only have to change `events` and call `show` to
    // keep the stored copy in step.
    sessionStorage.setItem(KEY, JSON.stringify(events))
    list.replaceChildren(...events.map(({ id, title, description, start }) => element(
      'li',
      {},
      element('b', {}, title),
      element('small', {}, ` ${new Date(start).toLocaleString('zh-CN')} · 提前15分钟提醒 · ${description} `),
      element('button', { textContent: '删除', onclick: () => keep(event => event.id !== id) }),
    )), ...events.length ? [] : [element('li', { className: 'empty' }, '应用写入的日程会显示在这里。在“手机”里可以拒绝日历权限')])
  }

  function keep(wanted) {
    events = events.filter(wanted)
    show()
  }

  window.addEventListener('message', ({ data, origin }) => {
    // Other scripts and frames can post messages here as well, and `data` may be null, hence the
    // optional access.
    if (origin !== location.origin || data?.source !== 'mivora-app')
      return
    if (data.type === 'calendar') {
      events = [...events, ...data.events].sort((one, other) => one.start - other.start)
      show()
    }
    else if (data.type === 'calendarGone') {
      keep(({ id }) => !data.ids.includes(id))
    }
  })
  show()
}

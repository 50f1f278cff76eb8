/**
 * Runs the developer panel, a page with the app in an iframe. Actions take one of two ways: `ask`
 * calls the server's `/dev` endpoints, and `tell` posts a message to the app to simulate its
 * device. Buttons and forms choose between them with data attributes, so a simple new control
 * needs only HTML. Messages come back from the app as notifications for the tray. Lists of people,
 * pages and extra parts are loaded at the start, while codes and requests are polled for as long
 * as the page is open.
 */
const find = id => document.getElementById(id)
const app = document.querySelector('iframe')

/**
 * `fields` are set as properties, not attributes, so names such as `className` and functions such
 * as `onclick` work. Strings among the children become text, not HTML.
 */
function element(tag, fields = {}, ...children) {
  const made = Object.assign(document.createElement(tag), fields)
  made.append(...children)
  return made
}

let goes
function say(text) {
  const answer = find('answer')
  answer.textContent = text
  answer.classList.add('on')
  // A new text restarts the 2.5 seconds, so the timer of the previous one can't hide it early.
  clearTimeout(goes)
  goes = setTimeout(() => answer.classList.remove('on'), 2500)
}

/**
 * Without a body this is a GET request; any object, even an empty one, makes it a POST.
 */
async function ask(path, body) {
  const reply = await fetch(`/dev/${path}`, body && {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  })
  const { code, message, data } = await reply.json()
  if (code === 200)
    return data
  say(message || '没有成功')
  // The user has already seen the message. Throwing stops the caller, so it doesn't go on to
  // report success.
  throw new Error(message)
}

/** Sends a message to the app, which simulates what happens on the device. */
function tell(type, message = {}) {
  // The browser delivers this only while the iframe displays a page of the panel's own origin.
  app.contentWindow.postMessage({ source: 'mivora-panel', type, ...message }, location.origin)
}

/**
 * Covers the types whose message to the app differs from the name or the fields in the HTML.
 */
const deviceMessages = {
  offline: () => tell('network', { online: false }),
  online: () => tell('network', { online: true }),
  keyboard: () => tell('keyboard', { height: 300 }),
  nokeyboard: () => tell('keyboard', { height: 0 }),
  link: ({ text }) => tell('link', { text: text.startsWith('kvtim:') ? text : `kvtim://${text}` }),
  goods: ({ chatId, type }) => tell('goods', { context: { type: Number(type), chatId, chatName: '商品客服', coverImage: `${location.origin}/static/wallpaper.svg`, description: '九成新的山地车，可自提', price: '￥680.00', quantity: 1, orderId: '2024050600017' } }),
  notice: ({ type, id }) => tell('notice', { payload: { type, id } }),
}
/**
 * A type without an entry above goes to the app unchanged, together with its fields.
 */
const send = (type, fields) => (deviceMessages[type] ?? (() => tell(type, fields)))(fields)

for (const button of document.querySelectorAll('button[data-send]'))
  button.onclick = () => send(button.dataset.send)

for (const button of document.querySelectorAll('button[data-open]'))
  button.onclick = () => tell('open', { url: button.dataset.open })

for (const button of document.querySelectorAll('button[data-turn]')) {
  // The attribute holds two types: with "hide show", the first press sends `hide` and the next one
  // `show`.
  const [on, off] = button.dataset.turn.split(' ')
  button.ariaPressed = 'false'
  button.onclick = () => {
    const pressed = button.ariaPressed !== 'true'
    button.ariaPressed = String(pressed)
    send(pressed ? on : off)
  }
}

for (const form of document.querySelectorAll('form')) {
  form.onsubmit = async (event) => {
    event.preventDefault()
    // All text fields arrive as strings; of several fields with the same name, only the last is
    // kept.
    const fields = Object.fromEntries(new FormData(form))
    // `data-send` goes to the app, and only forms without it are posted to the server.
    if (form.dataset.send)
      return send(form.dataset.send, fields)
    await ask(form.dataset.post, fields)
    say('好了')
  }
}

/** Displays the app's system notifications; tapping one brings the app to the foreground. */
window.addEventListener('message', ({ data, source }) => {
  // Other windows and scripts can post messages here too, so both the sender and the type must
  // match.
  if (source !== app.contentWindow || data?.source !== 'mivora-app' || !['notice', 'noticeGone'].includes(data.type))
    return
  const { title, text, payload } = data
  // Without a payload, all notifications are removed.
  if (!payload)
    return find('tray').replaceChildren()
  // Type and id together identify a notification. A new one with the same key replaces the old one
  // and moves to the end; `noticeGone` only removes it.
  const key = `${payload.type} ${payload.id}`
  find('tray').querySelector(`[data-key="${key}"]`)?.remove()
  if (data.type === 'noticeGone')
    return
  const notice = element('button', { onclick: () => {
    find('tray').replaceChildren()
    const away = document.querySelector('[data-turn="hide show"]')
    // If the app is simulated as hidden, this presses the toggle again, which sends `show` before
    // the tap is reported.
    if (away.ariaPressed === 'true')
      away.click()
    tell('notice', { payload })
  } }, element('b', {}, title), element('small', {}, text))
  notice.dataset.key = key
  find('tray').append(notice)
})

const labelled = (text, field) => element('label', {}, text, field)

/** Creates a drop-down list that loads its options whenever it is opened. At first nothing is selected. */
function choice(hint, load) {
  // The hint has an empty value, so `required` prevents a form from being submitted while it's
  // selected.
  const select = element('select', { className: 'wide', ariaLabel: hint, required: true }, element('option', { value: '', textContent: hint }))
  // Also loads when the pointer enters, which gives the options time to arrive before the list
  // opens.
  select.onfocus = select.onpointerenter = async () => {
    const { value } = select
    const known = await load()
    select.replaceChildren(select.options[0], ...known.map(one => element('option', one)))
    // Replacing the options loses the selection, so it's set again. If that option no longer
    // exists, nothing is selected.
    select.value = value
  }
  return {
    select,
    // Returns the value as a string, or a rejected promise once the hint has been displayed.
    // Callers should await it, so that a missing choice stops them.
    chosen() {
      if (!select.value)
        say(hint)
      return select.value || Promise.reject(new Error(hint))
    },
  }
}

/** Creates a drop-down list of all users, latest first. */
const personChoice = () => choice('请选择用户', async () =>
  (await ask('purses')).map(({ id, name, telephone }) => ({ value: id, textContent: `${name}  ${telephone.slice(-4)}` })))

async function showPeople() {
  const people = await ask('people')
  find('people').replaceChildren(...people.map(({ id, name, telephone, banned }) => element(
    'li',
    {},
    element('img', { src: `/file/user-icon/${id}`, alt: '' }),
    element('span', {}, name, element('small', {}, `ID ${id} · ${telephone.replace('+86', '')}`)),
    element('button', {
      textContent: banned ? '解封' : '封禁',
      // Draws the list again afterwards, because the button's label and effect depend on the new
      // state.
      onclick: () => ask('ban', { userId: id, banned: !banned }).then(showPeople),
    }),
    element('button', { textContent: '登录', onclick: async () => tell('signIn', await ask('signIn', { userId: id })) }),
  )))
}

/**
 * Labels for the purposes that the server reports with its codes; an unknown purpose is displayed
 * as it is.
 */
const PURPOSES = { register: '注册', forgot: '重置密码', login: '登录', kvtCode: 'Quorvel登录', boundKvtCode: '绑定Quorvel', qvplCode: 'Daresk登录', bankCard: '添加银行卡', quickPay: '银行卡付款' }

async function showCodes() {
  // The server's list ends with the latest code: takes the last five and puts the newest on top.
  const codes = (await ask('codes')).slice(-5).reverse()
  find('codes').replaceChildren(...codes.map(({ code, telephone, purpose, time }) => element(
    'li',
    {},
    element('b', {}, code),
    element('small', {}, `${telephone} · ${PURPOSES[purpose] ?? purpose} · ${new Date(time).toLocaleTimeString('zh-CN')}`),
  )), ...codes.length ? [] : [element('li', { className: 'empty' }, '发出的验证码会显示在这里')])
}

async function showRequests() {
  const wanted = find('path').value
  const requests = await ask(`requests?last=200&path=${encodeURIComponent(wanted)}`)
  // Without a typed path, files and map tiles are hidden, as they would crowd out the rest. That's
  // why 200 requests are fetched for at most 50 lines.
  const shown = requests.filter(({ path }) => wanted || !/^\/(?:file|map\/tile)\//.test(path)).slice(-50).reverse()
  find('requests').replaceChildren(...shown.map(({ method, path, time }) =>
    element('li', {}, `${new Date(time).toLocaleTimeString('zh-CN')} ${method} ${path}`)))
}

let routes = []
function showPages() {
  // "/Chat?id=5" is split into "chat", which is searched for in paths and titles, and "?id=5",
  // which is appended to the page that gets opened. The query keeps its capitals. An empty field
  // lists every page.
  const typed = find('find').value.trim().replace(/^\//, '')
  const wanted = typed.split('?')[0].toLowerCase()
  const query = typed.slice(wanted.length)
  find('pages').replaceChildren(...routes
    .filter(({ path, title }) => `${path} ${title ?? ''}`.toLowerCase().includes(wanted))
    .map(({ path, title }) => element(
      'button',
      { onclick: () => tell('open', { url: `/${path}${query}` }) },
      title || '（无标题）',
      element('small', {}, path),
    )))
}

find('find').oninput = showPages
find('reset').onclick = async () => {
  // The empty object makes this a POST request.
  await ask('reset', {})
  await showPeople()
  say('已恢复，所有人都需要重新登录')
}
/** Loads the panel's other sections from `parts`. Each exports `title` and `draw(section, tools)`. */
async function showParts() {
  // Loads one part after another, so the cards keep the order of the server's list.
  for (const name of await ask('parts')) {
    const { title, draw } = await import(`/dev/parts/${name}.js`)
    const section = element('section', {}, element('h2', {}, title))
    find('cards').append(section)
    // Parts get their helpers as an argument, so they needn't import this script.
    draw(section, { ask, element, say, tell, labelled, choice, personChoice })
  }
}

find('second').href = `//${location.hostname === 'localhost' ? '127.0.0.1' : 'localhost'}:${location.port}/dev`

showPeople()
showParts()
ask('routes').then((table) => {
  routes = table
  showPages()
})

/**
 * The next round is scheduled only after this one has ended, so slow answers don't pile up. A
 * failed round is ignored and polling continues; in a hidden tab, only the timer runs.
 */
async function follow() {
  if (!document.hidden)
    await Promise.all([showCodes(), showRequests()]).catch(() => {})
  setTimeout(follow, 1000)
}
follow()

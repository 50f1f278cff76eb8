export const title = '钱包'

const CHANNELS = { alipay: '支付宝', wxpay: '微信支付', fastpay: 'Orvane支付', jlAlipay: '嘉联支付宝' }
const FIELDS = { points: '工分', diamonds: '钻石', days: '会员天数' }

export async function draw(section, { ask, element, say }) {
  const people = await ask('purses')
  const who = element('select', { ariaLabel: '谁的钱包' }, ...people.map(({ id, name, telephone }) => element('option', { value: id, textContent: `${name}  ${telephone.slice(-4)}` })))
  const fields = Object.entries(FIELDS).map(([name, text]) => element('input', { name, className: 'short', type: 'number', step: 'any', min: 0, ariaLabel: text, title: text }))
  const state = element('p')

  async function show() {
    const purse = await ask(`purse?userId=${who.value}`)
    fields.forEach(field => field.value = purse[field.name])
    state.textContent = purse.isBound ? '工分、钻石、会员天数。二级密码 123456；尾号 0000 的银行卡付款会失败。' : '还没有Quorvel账号，红包、工分等功能要用到它。点保存就会开一个。'
  }
  who.onchange = show
  const form = element('form', { onsubmit: async (event) => {
    event.preventDefault()
    await ask('purse', { userId: who.value, ...Object.fromEntries(fields.map(({ name, value }) => [name, value])) })
    await show()
    say('好了')
  } }, who, ...fields, element('button', { textContent: '保存' }))

  const closed = new Set(await ask('payChannels'))
  const missing = new Set(await ask('missingApps'))
  const turn = (set, name, text, save) => element('button', { textContent: text, ariaPressed: String(set.has(name)), onclick: async ({ target }) => {
    set.has(name) ? set.delete(name) : set.add(name)
    target.ariaPressed = String(set.has(name))
    await save()
  } })
  section.append(
    state,
    form,
    element('div', { className: 'row' }, ...Object.entries(CHANNELS).map(([name, text]) => turn(closed, name, `关闭${text}`, () => ask('payChannels', { closed: [...closed] })))),
    element('div', { className: 'row' }, ...['alipay', 'wxpay'].map(name => turn(missing, name, `未安装${CHANNELS[name]}`, () => ask('missingApps', { apps: [...missing] })))),
  )
  await show()
}

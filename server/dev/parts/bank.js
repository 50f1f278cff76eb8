/**
 * Draws a panel section for editing one user's wallet and for toggling payment channels and phone
 * apps. The keys of `FIELDS` serve as input names, as keys of the loaded purse and as keys of the
 * saved one, so they must match the server's. Choosing a user loads the purse, and saving posts it
 * and loads it again to show what the server now holds. The two rows of toggles don't depend on
 * the chosen user.
 */
export const title = '钱包'

const CHANNELS = { alipay: '支付宝', wxpay: '微信支付', fastpay: 'Orvane支付', jlAlipay: '嘉联支付宝' }
const FIELDS = { points: '工分', diamonds: '钻石', days: '会员天数' }

const HINT = '选一个用户，再修改工分、钻石和会员天数。二级密码都是 123456；尾号 0000 的银行卡付款会失败。'

export async function draw(section, { ask, element, say, labelled, personChoice }) {
  const { select: who } = personChoice()
  const fields = Object.keys(FIELDS).map(name => element('input', { name, className: 'short', type: 'number', step: 'any', min: 0 }))
  const state = element('p', { textContent: HINT })

  async function show() {
    if (!who.value) {
      fields.forEach(field => field.value = '')
      return void (state.textContent = HINT)
    }
    const purse = await ask(`purse?userId=${who.value}`)
    // `points` can arrive as a string such as '0', so each value goes through `Number` before it
    // fills its input.
    fields.forEach(field => field.value = Number(purse[field.name]))
    state.textContent = purse.isBound ? HINT : '还没有Quorvel账号，红包、工分等功能要用到它。点保存就会开一个。'
  }
  who.onchange = show
  const form = element('form', { onsubmit: async (event) => {
    event.preventDefault()
    await ask('purse', { userId: who.value, ...Object.fromEntries(fields.map(({ name, value }) => [name, value])) })
    await show()
    say('好了')
  } }, who, ...fields.map(field => labelled(FIELDS[field.name], field)), element('button', { textContent: '保存' }))

  const closed = new Set(await ask('payChannels'))
  const missing = new Set(await ask('missingApps'))
  // The set changes before `save` runs, because `save` posts the whole set rather than the one
  // toggled name. With alipay closed, pressing wxpay sends both; pressing alipay again sends just
  // wxpay.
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
}

/** Words that trigger the fraud warning in chats */
export const money_text = () => ['转账', '转帐', '付款', '收款', '支付', '汇款']

/**
 * Offensive or illegal words that are masked before a text is sent; chosen so that they don't occur in ordinary
 * sentences
 */
export const sensitiveWords = () => [
  '操你妈',
  '草你妈',
  '日你妈',
  '干你娘',
  '你妈逼',
  '你妈的逼',
  '狗娘养的',
  '狗杂种',
  '王八蛋',
  '王八羔子',
  '死全家',
  '傻逼',
  '煞笔',
  '傻屌',
  '装逼',
  '贱逼',
  '臭婊子',
  '婊子养的',
  '裸聊',
  '援交',
  '招嫖',
  '一夜情交友',
  '六合彩',
  '私彩下注',
  '网络赌场',
  '代开发票',
  '办假证',
  '刻假章',
  '买卖银行卡',
  '收购银行卡',
  '卖冰毒',
  '买冰毒',
  '冰毒出售',
  '迷奸药',
  '迷魂药',
  '枪支出售',
  '枪支弹药出售',
]

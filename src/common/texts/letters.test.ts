/*
 * Checks the group letter of sample names, among them surnames with a reading of their own, such
 * as 单 under S, and accented Latin letters.
 */
import { expect, it } from 'vitest'
import { getWordsCode } from './letters'

it.each([
  ['A', '阿姨 艾青 Ada ándale 吖'],
  ['B', '八戒 白露 bob'],
  ['C', '陈晨 蔡依 成都小馆'],
  ['E', '鄂尔多斯 儿子'],
  ['H', '黄河 哈尼'],
  ['J', '姜文 吉祥'],
  ['L', '李雷 吕布 林'],
  ['M', '妈妈 莫言 万俟雪'],
  ['N', '女儿 牛牛'],
  ['O', '欧阳修'],
  ['P', '潘安 朴树'],
  ['Q', '钱多多 仇英'],
  ['S', '孙悟空 单田芳'],
  ['T', '唐僧 田'],
  ['W', '王维 吴'],
  ['X', '徐霞客 解缙'],
  ['Y', '杨柳 尉迟恭'],
  ['Z', '张三 曾国藩 长孙无忌 祖父'],
  ['#', '123 😀笑 Жук _a'],
])('lists under %s: %s', (letter, names) => {
  expect(names.split(' ').map(getWordsCode)).toEqual(names.split(' ').map(() => letter))
})

it('accepts an empty name', () => {
  // Trimming leaves no first character, which counts as neither Latin nor Chinese.
  expect(getWordsCode('  ')).toBe('#')
})

/*
 * Adds five sample accounts with a name, a sign and an address; it doesn't look for existing ones,
 * so it counts on a world that was cleared before.
 */
import { socialAccounts } from '../world/socialAccounts'

export function seedCompanySocialAccounts(): void {
  socialAccounts.add({ name: '公众号', sign: 'talk', address: 'https://mivora.example/news' })
  socialAccounts.add({ name: '官方博客', sign: 'read', address: 'https://mivora.example/blog' })
  socialAccounts.add({ name: '线下活动', sign: 'walk', address: 'https://mivora.example/events' })
  socialAccounts.add({ name: '生活栏目', sign: 'cook', address: 'https://mivora.example/life' })
  socialAccounts.add({ name: '开发者社区', sign: 'robot', address: 'https://mivora.example/developers' })
}

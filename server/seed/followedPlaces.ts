import { followedPlaces } from '../world/followedPlaces'

export function seedFollowedPlaces(): void {
  followedPlaces.add({ name: '公众号', sign: 'talk', address: 'https://mivora.example/news' })
  followedPlaces.add({ name: '官方博客', sign: 'read', address: 'https://mivora.example/blog' })
  followedPlaces.add({ name: '线下活动', sign: 'walk', address: 'https://mivora.example/events' })
  followedPlaces.add({ name: '生活栏目', sign: 'cook', address: 'https://mivora.example/life' })
  followedPlaces.add({ name: '开发者社区', sign: 'robot', address: 'https://mivora.example/developers' })
}

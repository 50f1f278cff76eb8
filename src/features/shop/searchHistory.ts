import { ref } from 'vue'
import { confirm } from '@/frame/overlays'
import { getItem, setItem } from '@/store/cache'

declare module '@/store/cache' {
  interface StoredValues {
    goods_search: { name: string }[]
    follow_shop_search: { shopTitle: string }[]
  }
}

const KEYS = {
  goods_search: { read: () => (getItem('goods_search') ?? []).map(({ name }) => name), write: (words: string[]) => setItem('goods_search', words.map(name => ({ name }))) },
  follow_shop_search: { read: () => (getItem('follow_shop_search') ?? []).map(({ shopTitle }) => shopTitle), write: (words: string[]) => setItem('follow_shop_search', words.map(shopTitle => ({ shopTitle }))) },
}

/**
 * The words that the user has searched for on this device, for goods or for followed shops, newest first. Searching for
 * a word again doesn't move it to the top.
 */
export function useSearchHistory(key: keyof typeof KEYS) {
  const { read, write } = KEYS[key]
  const words = ref(read())

  function save(changed: string[]) {
    words.value = changed
    write(changed)
  }

  return {
    words,
    add: (word: string) => words.value.includes(word) || save([word, ...words.value]),
    async clear() {
      if (await confirm('是否清空历史搜索', { title: '提示' }))
        save([])
    },
  }
}

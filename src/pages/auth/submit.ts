import { ref } from 'vue'
import { ApiError } from '@/api/client'
import { hint_text } from '@/frame/overlays'
import { usePage } from '@/frame/page'

/** After a success the next page takes a moment to come. */
const RELEASE_AFTER_MS = 1500

/** The work behind a page's button: one run at a time. After a failure the button is free again at once. */
export function useSubmit(work: () => Promise<unknown>) {
  const page = usePage()
  const is_load = ref(false)

  async function submit() {
    if (is_load.value)
      return
    is_load.value = true
    try {
      await work()
      page.after(RELEASE_AFTER_MS, () => is_load.value = false)
    }
    catch (error) {
      is_load.value = false
      // Why a request failed the user has already read.
      if (error instanceof ApiError)
        return
      console.error(error)
      hint_text('操作没有成功，请重试')
    }
  }

  return { is_load, submit }
}

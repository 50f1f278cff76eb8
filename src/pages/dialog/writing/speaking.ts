import { ref } from 'vue'
import { uploadFile } from '@/api/file'
import { uniqueName } from '@/common/ids'
import { siteinfo } from '@/config/siteinfo'
import { FORMAT } from '@/data/content/formats'
import { confirm } from '@/frame/overlays'
import { soundExtension } from '@/platform/recorder'

/** The chats' file space */
const [BUCKET] = siteinfo.chatImage.split('/').slice(-2)

export function useSpeaking(send: (format: number, content: string) => Promise<void>) {
  const uploading = ref(false)

  /** What was said is said only once: when it doesn't get through, the user decides. */
  async function sendVoice(sound: Blob, length: number): Promise<void> {
    const file = uniqueName() + soundExtension(sound)
    uploading.value = true
    try {
      await uploadFile(BUCKET, sound, file)
      await send(FORMAT.voice, JSON.stringify({ file, length }))
    }
    catch (error) {
      console.debug('voice', error)
      if (await confirm('语音没有发送出去。', { confirmText: '重新发送', cancelText: '放弃', firm: true }))
        await sendVoice(sound, length)
    }
    finally {
      uploading.value = false
    }
  }

  return { uploading, sendVoice }
}

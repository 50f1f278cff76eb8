import { uploadFile } from '@/api/file'
import { uniqueName } from '@/common/ids'
import { siteinfo } from '@/config/siteinfo'
import { soundExtension } from '@/platform/recorder'

/** Brings a recording to the chats' file space. Answers the content of its message. */
export async function uploadVoice(sound: Blob, length: number): Promise<string> {
  const file = uniqueName() + soundExtension(sound)
  const [bucket] = siteinfo.chatImage.split('/').slice(-2)
  await uploadFile(bucket, sound, file)
  return JSON.stringify({ file, length })
}

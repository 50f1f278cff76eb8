import type { Id } from '@/common/ids'
import type { EmoticonPackage } from '@/wire/account'
import { emoticon, emoticonAdd } from '@/api/emoticon'
import { findUnloadedPackIds, insertEmoticonItem, subscribeToemoticon } from '@/data/emoticons'
import { database } from '@/db/currentDatabase'

async function loadPackContents(id: Id, db = database()): Promise<void> {
  await insertEmoticonItem((await emoticon(id)).data, db)
}

/** Loads the emoticons of packs that have none on this device, because an earlier attempt failed. */
export async function loadMissingPackContents(): Promise<void> {
  const db = database()
  for (const id of await findUnloadedPackIds(db))
    await loadPackContents(id, db)
}

/** Adds an emoticon pack to the user's collection, on the server and on this device, and loads its emoticons. */
export async function addEmoticonPack(pack: EmoticonPackage): Promise<void> {
  const db = database()
  await emoticonAdd(pack.id)
  await subscribeToemoticon(pack, db)
  // If the emoticons can't be loaded, the pack is still added, and `loadMissingPackContents` loads them later.
  await loadPackContents(pack.id, db).catch(error => console.debug('emoticons', error))
}

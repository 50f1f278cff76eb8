/** Writes nonsense over the beginning of whatever the closed database of a user keeps. It runs in a page, and brings all it needs. */
export async function damage({ userId, bytes }: { userId: number, bytes: number }): Promise<void> {
  // The browser's folder writes its own notes before what a file holds.
  const notes = 4096
  const databases = await (await navigator.storage.getDirectory()).getDirectoryHandle('databases')
  const files = await (await databases.getDirectoryHandle(String(userId))).getDirectoryHandle('.opaque')
  for await (const file of (files as any).values()) {
    if ((await file.getFile()).size <= notes)
      continue
    const writing = await file.createWritable({ keepExistingData: true })
    await writing.write({ type: 'write', position: notes, data: new Uint8Array(bytes).fill(77) })
    await writing.close()
  }
}

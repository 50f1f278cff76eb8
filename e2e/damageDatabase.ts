/** Overwrites the start of the user's closed database files. Runs in a page, so it can't use anything from outside. */
export async function damageDatabase({ userId, bytes }: { userId: number, bytes: number }): Promise<void> {
  // The browser adds a header of this size to each file in its private storage.
  const headerSize = 4096
  const databases = await (await navigator.storage.getDirectory()).getDirectoryHandle('databases')
  const files = await (await databases.getDirectoryHandle(String(userId))).getDirectoryHandle('.opaque')
  for await (const file of (files as any).values()) {
    if ((await file.getFile()).size <= headerSize)
      continue
    const writing = await file.createWritable({ keepExistingData: true })
    await writing.write({ type: 'write', position: headerSize, data: new Uint8Array(bytes).fill(77) })
    await writing.close()
  }
}

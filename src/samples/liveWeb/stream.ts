/** Offers a connection to a streaming server and takes its answer, all in one request. */
export async function exchange(address: string, peer: RTCPeerConnection): Promise<void> {
  await peer.setLocalDescription()
  // The offer names every way to this device: there is no second letter.
  if (peer.iceGatheringState !== 'complete')
    await new Promise<void>(resolve => peer.addEventListener('icegatheringstatechange', () => peer.iceGatheringState === 'complete' && resolve()))
  const reply = await fetch(address, { method: 'POST', headers: { 'content-type': 'application/sdp' }, body: peer.localDescription!.sdp })
  if (!reply.ok)
    throw new Error(`the streaming server says ${reply.status}`)
  await peer.setRemoteDescription({ type: 'answer', sdp: await reply.text() })
}

/** Connects to a streaming server with a single request (WHIP or WHEP). */
export async function connectToStream(address: string, peer: RTCPeerConnection): Promise<void> {
  await peer.setLocalDescription()
  // Waits until all ICE candidates are part of the offer, because no further ones can be sent.
  if (peer.iceGatheringState !== 'complete')
    await new Promise<void>(resolve => peer.addEventListener('icegatheringstatechange', () => peer.iceGatheringState === 'complete' && resolve()))
  const reply = await fetch(address, { method: 'POST', headers: { 'content-type': 'application/sdp' }, body: peer.localDescription!.sdp })
  if (!reply.ok)
    throw new Error(`the streaming server says ${reply.status}`)
  await peer.setRemoteDescription({ type: 'answer', sdp: await reply.text() })
}

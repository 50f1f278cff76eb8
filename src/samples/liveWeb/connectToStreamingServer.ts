/**
 * Connects a peer connection to a streaming server with a single request (WHIP or WHEP), to send or to play a stream.
 */
export async function connectToStreamingServer(address: string, peer: RTCPeerConnection): Promise<void> {
  await peer.setLocalDescription()
  // Waits until the offer contains all ICE candidates, because no further ones can be sent.
  if (peer.iceGatheringState !== 'complete')
    await new Promise<void>(resolve => peer.addEventListener('icegatheringstatechange', () => peer.iceGatheringState === 'complete' && resolve()))
  const reply = await fetch(address, { method: 'POST', headers: { 'content-type': 'application/sdp' }, body: peer.localDescription!.sdp })
  if (!reply.ok)
    throw new Error(`the streaming server says ${reply.status}`)
  await peer.setRemoteDescription({ type: 'answer', sdp: await reply.text() })
}

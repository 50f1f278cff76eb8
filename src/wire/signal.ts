/** Signals with which two devices set up a direct WebRTC connection. A server forwards them, possibly out of order. */
export type Signal
  = | { kind: 'offer', sdp: string }
    | { kind: 'answer', sdp: string }
    | { kind: 'ice', candidate: RTCIceCandidateInit }

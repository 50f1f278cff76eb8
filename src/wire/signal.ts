/** WebRTC signals between two devices, forwarded by a server and possibly out of order */
export type Signal
  = | { kind: 'offer', sdp: string }
    | { kind: 'answer', sdp: string }
    | { kind: 'ice', candidate: RTCIceCandidateInit }

/** What two devices say to each other before they hear each other. Somebody else carries it, perhaps in another order. */
export type Signal
  = | { kind: 'offer', sdp: string }
    | { kind: 'answer', sdp: string }
    | { kind: 'ice', candidate: RTCIceCandidateInit }

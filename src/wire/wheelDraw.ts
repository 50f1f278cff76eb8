/** What the server says of a wheel; a refusal comes as a good answer whose status says no. */
export interface WheelReply<T> {
  status: string | number | boolean
  msg: string
  data?: T
}

export interface WheelActivity {
  recordId: number
  /** 0 not started, 1 running, 2 ended */
  wdStatus: number
  /** 0 running, 1 time over, 2 paid out, 3 not to be opened */
  expireStatus: number
}

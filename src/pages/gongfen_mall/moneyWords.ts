/*
 * Lookup tables and a small helper turn payment channel codes and numeric results into display
 * text, colours and signs.
 */
import { FAILED, PAID, RETURNED } from '@/wire/bank'

export const CHANNEL_NAMES: Record<string, string> = { wxpay: '微信', alipay: '支付宝', fastpay: 'Orvane支付' }

export interface Outcome {
  text: string
  colour: string
  face: 'success' | 'returned' | 'fail'
}

export const OUTCOMES: Record<number, Outcome> = {
  [PAID]: { text: '交易成功', colour: '#057A56', face: 'success' },
  [RETURNED]: { text: '退款', colour: '#B4510A', face: 'returned' },
  [FAILED]: { text: '交易失败', colour: '#D32F2D', face: 'fail' },
}

/**
 * Everything except RETURNED gets a minus, FAILED included.
 */
export const signOf = (type: number): string => type === RETURNED ? '+' : '-'

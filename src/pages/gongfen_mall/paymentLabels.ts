/*
 * Turns payment method codes and result numbers into Chinese labels, colours, icons and an
 * amount's sign.
 */
import { PAYMENT_FAILED, PAYMENT_REFUNDED, PAYMENT_SUCCEEDED } from '@/wire/bank'

export const PAYMENT_METHOD_NAMES: Record<string, string> = { wxpay: '微信', alipay: '支付宝', fastpay: 'Orvane支付' }

export interface PaymentOutcome {
  text: string
  colour: string
  icon: 'success' | 'returned' | 'fail'
}

/**
 * The type accepts other numbers as keys, but looking one up yields undefined at run time.
 */
export const PAYMENT_OUTCOMES: Record<number, PaymentOutcome> = {
  [PAYMENT_SUCCEEDED]: { text: '交易成功', colour: '#057A56', icon: 'success' },
  [PAYMENT_REFUNDED]: { text: '退款', colour: '#B4510A', icon: 'returned' },
  [PAYMENT_FAILED]: { text: '交易失败', colour: '#D32F2D', icon: 'fail' },
}

export const paymentSignOf = (type: number): string => type === PAYMENT_REFUNDED ? '+' : '-'

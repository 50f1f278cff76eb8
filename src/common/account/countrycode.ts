/**
 * Holds a fixed table of countries and regions with their calling codes, and no lookup logic.
 * Codes aren't unique: 美国 and 加拿大 both have "+1", so a search by `value` alone stops at 美国, which
 * comes first.
 */
export interface CountryCode {
  /**
   * The Chinese name, which is unique in the list and so can identify an entry where `value`
   * can't.
   */
  label: string
  /** The calling code, such as "+86" */
  value: string
}

/** The countries for telephone numbers, in the order of the picker */
export const countrycode: CountryCode[] = [
  { label: '中国大陆', value: '+86' },
  { label: '中国台湾', value: '+886' },
  { label: '中国香港', value: '+852' },
  { label: '中国澳门', value: '+853' },
  { label: '马来西亚', value: '+60' },
  { label: '菲律宾', value: '+63' },
  { label: '新加坡', value: '+65' },
  { label: '泰国', value: '+66' },
  { label: '日本', value: '+81' },
  { label: '韩国', value: '+82' },
  { label: '越南', value: '+84' },
  { label: '印度', value: '+91' },
  { label: '英国', value: '+44' },
  { label: '德国', value: '+49' },
  { label: '法国', value: '+33' },
  { label: '瑞典', value: '+46' },
  { label: '俄罗斯', value: '+7' },
  { label: '比利时', value: '+32' },
  { label: '西班牙', value: '+34' },
  { label: '美国', value: '+1' },
  { label: '加拿大', value: '+1' },
  { label: '墨西哥', value: '+52' },
  { label: '巴西', value: '+55' },
  { label: '澳大利亚', value: '+61' },
  { label: '新西兰', value: '+64' },
]

import { siteinfo } from '@/config/siteinfo'

export interface AgreementPart {
  text: string
  bold?: boolean
  link?: boolean
}

/** Whom the texts speak of; a line about what a deployment doesn't say is left out. */
const OPERATOR: Record<string, string> = {
  company: siteinfo.company,
  address: siteinfo.companyAddress,
  email: siteinfo.companyEmail,
}

const KINDS = ['p', 'h1', 'h2'] as const
const DEPTHS = [/^（\d+）/, /^[①②③④⑤⑥⑦⑧⑨⑩]/]

function partsOf(text: string): AgreementPart[] {
  return text.split(/(\*\*.*?\*\*|https:\/\/[\w./-]+)/).filter(Boolean).map((part) => {
    if (part.startsWith('**'))
      return { text: part.slice(2, -2), bold: true }
    return { text: part, link: part.startsWith('https://') }
  })
}

/** "# " begins a title, "## " a section, "**" stands around what matters most; clauses within clauses stand further in. */
export function readAgreement(text: string) {
  return text.split('\n').filter(Boolean).flatMap((line) => {
    const names = [...line.matchAll(/\{(\w+)\}/g)].map(([, name]) => name)
    if (names.some(name => !OPERATOR[name]))
      return []
    const [, mark, said] = /^(#{0,2}) ?(.*)$/.exec(line)!
    return {
      kind: KINDS[mark.length],
      depth: DEPTHS.findIndex(sign => sign.test(said)) + 1,
      parts: partsOf(said.replace(/\{(\w+)\}/g, (_, name) => OPERATOR[name])),
    }
  })
}

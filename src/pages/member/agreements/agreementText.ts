import { siteinfo } from '@/config/siteinfo'

export interface TextSpan {
  text: string
  bold?: boolean
  link?: boolean
}

/**
 * The operator's details for placeholders such as `{company}` in agreements. Lines whose detail isn't configured are
 * left out.
 */
const OPERATOR_DETAILS: Record<string, string> = {
  company: siteinfo.company,
  address: siteinfo.companyAddress,
  email: siteinfo.companyEmail,
}

const ELEMENTS = ['p', 'h1', 'h2'] as const
const INDENT_PATTERNS = [/^（\d+）/, /^[①②③④⑤⑥⑦⑧⑨⑩]/]

function parseSpans(text: string): TextSpan[] {
  return text.split(/(\*\*.*?\*\*|https:\/\/[\w./-]+)/).filter(Boolean).map((part) => {
    if (part.startsWith('**'))
      return { text: part.slice(2, -2), bold: true }
    return { text: part, link: part.startsWith('https://') }
  })
}

/**
 * Parses an agreement into paragraphs and headings, and fills in the operator's details. "# " begins the title, "## " a
 * section, "**" encloses bold text. Numbered clauses are indented.
 */
export function parseAgreement(text: string) {
  return text.split('\n').filter(Boolean).flatMap((line) => {
    const names = [...line.matchAll(/\{(\w+)\}/g)].map(([, name]) => name)
    if (names.some(name => !OPERATOR_DETAILS[name]))
      return []
    const [, mark, content] = /^(#{0,2}) ?(.*)$/.exec(line)!
    return {
      kind: ELEMENTS[mark.length],
      depth: INDENT_PATTERNS.findIndex(sign => sign.test(content)) + 1,
      parts: parseSpans(content.replace(/\{(\w+)\}/g, (_, name) => OPERATOR_DETAILS[name])),
    }
  })
}

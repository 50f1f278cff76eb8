import { siteinfo } from '@/config/siteinfo'

export interface TextSpan {
  text: string
  bold?: boolean
  link?: boolean
}

/** The operator's details, by the names of their placeholders in agreements */
const OPERATOR_DETAILS: Record<string, string> = {
  company: siteinfo.company,
  address: siteinfo.companyAddress,
  email: siteinfo.companyEmail,
}
const PLACEHOLDER = /\{(\w+)\}/g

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
 * Fills in the operator's details for placeholders such as `{company}`. Leaves out lines whose detail isn't configured.
 */
export const fillInOperatorDetails = (text: string): string => text.split('\n')
  .filter(line => [...line.matchAll(PLACEHOLDER)].every(([, name]) => OPERATOR_DETAILS[name]))
  .join('\n')
  .replace(PLACEHOLDER, (_, name) => OPERATOR_DETAILS[name])

/**
 * Parses an agreement into paragraphs and headings. "# " begins the title, "## " a section, "**" encloses bold text.
 * Numbered clauses are indented.
 */
export function parseAgreement(text: string) {
  return text.split('\n').filter(Boolean).map((line) => {
    const [, mark, content] = /^(#{0,2}) ?(.*)$/.exec(line)!
    return {
      kind: ELEMENTS[mark.length],
      depth: INDENT_PATTERNS.findIndex(sign => sign.test(content)) + 1,
      parts: parseSpans(content),
    }
  })
}

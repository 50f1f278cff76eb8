/** The path of a page's file below `src`; also covers the one route outside of `pages`. */
export const pageFileOf = (path: string): string => `${path.startsWith('pages/') ? '' : 'pages/'}${path}.vue`

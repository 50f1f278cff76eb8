/**
 * Returns the path of a page's file below `src`. All files are in `pages`, even if the route doesn't start with
 * "pages/", as `update/index`.
 */
export const pageFileOf = (path: string): string => `${path.startsWith('pages/') ? '' : 'pages/'}${path}.vue`

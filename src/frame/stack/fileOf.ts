/** A page's file below `src`. One route stands outside of `pages`, its page doesn't. */
export const fileOf = (path: string): string => `${path.startsWith('pages/') ? '' : 'pages/'}${path}.vue`

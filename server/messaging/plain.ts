/** While `on`, backlogs carry no name: whoever confirms one confirms all that waits, seen or not. */
export const plainBacklogs = { on: false }

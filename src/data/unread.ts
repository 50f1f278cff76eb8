/** What happens in a group without anybody writing: members join, quit, become managers or cease to be. */
const UNCOUNTED = `('302', '311', '327', '328')`

/** Of rows of `Messages`: unread by the user, who is the only value to be bound */
export const UNREAD = `unread = 1 AND (type <> 'group' OR (extra <> ? AND action NOT IN ${UNCOUNTED}))`

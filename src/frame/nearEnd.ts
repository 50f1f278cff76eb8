/**
 * For a list that scrolls by itself, in a sheet or beside other parts of its page: `@scroll.passive="useNearEnd(list.more)"`.
 * The next ones are asked for while less than a screen of it is left.
 */
export const useNearEnd = (more: () => unknown) => ({ currentTarget }: Event): void => {
  const { scrollTop, clientHeight, scrollHeight } = currentTarget as HTMLElement
  if (scrollHeight - scrollTop - clientHeight < clientHeight)
    more()
}

/**
 * For a list that scrolls by itself, in a sheet or beside other parts of its page: `const lookForEnd = useNearEnd(list.more)` and
 * `@scroll.passive="lookForEnd"`. The next ones are asked for while less than a screen of it is left.
 */
export const useNearEnd = (more: () => unknown) => ({ currentTarget }: Event): void => {
  const { scrollTop, clientHeight, scrollHeight } = currentTarget as HTMLElement
  if (scrollHeight - scrollTop - clientHeight < clientHeight)
    more()
}

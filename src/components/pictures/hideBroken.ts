/** A picture that can't be loaded leaves its empty place, without the browser's sign: `<img @error="hideBroken">` */
export function hideBroken({ target }: Event): void {
  (target as HTMLElement).style.visibility = 'hidden'
}

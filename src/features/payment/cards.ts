declare module '@/frame/news' {
  interface News {
    /** A card was bound or removed, or another one is the default. */
    refresh_card: void
  }
}
export {}

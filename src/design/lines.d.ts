/** Name → path, of each icon that the file names (`scripts/assets/icons.ts`). */
declare module '*?lines' {
  const lines: Readonly<Record<string, string>>;
  export default lines;
}

/** The SVG paths of the icons that a file lists, by their names. `scripts/assets/icons.ts` creates them. */
declare module '*?lines' {
  const lines: Readonly<Record<string, string>>;
  export default lines;
}

/** Properties that only newer browsers have. Code that uses them must also work without them. */
interface Window {
  readonly navigation?: Navigation;
}

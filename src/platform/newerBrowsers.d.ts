/** What only newer browsers have: code that uses it does without it in others. */
interface Window {
  readonly navigation?: Navigation;
}

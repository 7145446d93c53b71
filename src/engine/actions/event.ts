/** What a component reports when something happens on it, for the action that the document ties to it. */
export interface ActionEvent {
  /** The id of the component's own context. */
  readonly contextId?: string | undefined;
  /** What the action's operators may take as their input. */
  readonly input?: string | undefined;
  /** Texts that join the page's parameters. */
  readonly values?: Readonly<Record<string, string | null>> | undefined;
}

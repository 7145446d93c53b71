import type { JsonMap } from '../records/kinds';
import { equal } from '../records/values';
import { themeMode } from './enumerations';
import { findTheme, isBuiltInTheme, Theme } from './theme';

/** What a page wants to be shown in. The mode counts for the app's own themes; a stored theme has its own. */
export interface ThemeReference {
  readonly name?: string | undefined;
  readonly mode?: string | undefined;
}

interface Surroundings {
  /** The stored theme document of that name. */
  readonly find: (name: string) => Promise<JsonMap | undefined>;
  /** Loads the app's themes again, in case a page names one that is newer than the stored ones. */
  readonly reload: () => Promise<void>;
  readonly deviceIsDark: () => boolean;
  readonly report: (error: unknown) => void;
}

/** The theme that the app wears now, for `<ThemeScope theme={...}>`. */
export class CurrentTheme {
  private theme: Theme;
  private readonly listeners = new Set<() => void>();
  private changes = 0;

  constructor(private readonly surroundings: Surroundings) {
    this.theme = findTheme(undefined, this.deviceMode());
  }

  readonly get = (): Theme => this.theme;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /**
   * Puts on what a page asks for; without a reference, the app's theme in the device's mode. A theme that is unknown
   * or can't be read leaves the current one, and so does one that arrives when the next page has already asked.
   */
  async apply(reference?: ThemeReference, followDevice = false): Promise<void> {
    const change = ++this.changes;
    const theme = await this.resolve(reference, followDevice);
    if (!theme || change !== this.changes || equal(theme, this.theme)) return;
    this.theme = theme;
    for (const listener of this.listeners) listener();
  }

  private resolve(reference: ThemeReference = {}, followDevice: boolean): Theme | Promise<Theme | undefined> {
    const { name, mode } = reference;
    if (name && !isBuiltInTheme(name)) return this.stored(name);
    const wanted = followDevice ? undefined : themeMode.names.find((known) => known === mode);
    return findTheme(name, wanted ?? this.deviceMode());
  }

  private async stored(name: string): Promise<Theme | undefined> {
    const { find, reload, report } = this.surroundings;
    try {
      const document = (await find(name)) ?? (await reload().then(() => find(name)));
      return document && Theme.read(document);
    } catch (error) {
      report(error);
      return undefined;
    }
  }

  private deviceMode() {
    return this.surroundings.deviceIsDark() ? 'dark' : 'light';
  }
}

import type { Context, EffectCallback } from 'react';

type Dependencies = readonly unknown[] | undefined;

interface Effect {
  on: Dependencies;
  /** It is to begin, after the end of the last time. */
  begin: EffectCallback | undefined;
  end: ReturnType<EffectCallback>;
}

/** The component that is being drawn. */
let current: Drawn;

/** A component on screen, drawn without React. The hooks below are for what it calls. */
export class Drawn<Props = never> {
  private readonly cells: unknown[] = [];
  private readonly effects: Effect[] = [];
  private place = 0;

  constructor(
    private readonly component: (props: Props) => unknown,
    readonly contexts: ReadonlyMap<unknown, unknown>,
    /** Something that it shows has changed. */
    readonly drawAgain: () => void,
  ) {}

  draw(props: Props): unknown {
    current = this;
    this.place = 0;
    return this.component(props);
  }

  /** What a hook holds from one drawing to the next. */
  hold<T>(make: () => T): T {
    const place = this.place++;
    if (place === this.cells.length) this.cells.push(make());
    return this.cells[place] as T;
  }

  effect(on: Dependencies, begin: EffectCallback): void {
    const effect = this.hold(() => {
      const made: Effect = { on, begin, end: undefined };
      this.effects.push(made);
      return made;
    });
    if (!areSame(effect.on, on)) effect.begin = begin;
    effect.on = on;
  }

  endOld(): void {
    for (const { begin, end } of this.effects) if (begin) end?.();
  }

  beginNew(): void {
    for (const effect of this.effects) {
      const { begin } = effect;
      effect.begin = undefined;
      if (begin) effect.end = begin();
    }
  }

  end(): void {
    for (const { end } of this.effects) end?.();
  }
}

/** These were drawn together, those inside before those around them. All that is over ends before anything begins. */
export function takePart(drawn: readonly Drawn[]): void {
  for (const one of drawn) one.endOld();
  for (const one of drawn) one.beginNew();
}

/** Those that the engine and the models of components use. */
export const hooks = {
  useState<T>(first: T | (() => T)) {
    const { drawAgain } = current;
    return current.hold(() => {
      const set = (value: T) => {
        if (Object.is(state[0], value)) return;
        state[0] = value;
        drawAgain();
      };
      const state: [T, typeof set] = [first instanceof Function ? first() : first, set];
      return state;
    });
  },
  useRef: <T>(first: T) => current.hold(() => ({ current: first })),
  useMemo<T>(make: () => T, on: Dependencies): T {
    const made = current.hold(() => ({ value: make(), on }));
    if (!areSame(made.on, on)) Object.assign(made, { value: make(), on });
    return made.value;
  },
  useLayoutEffect: (begin: EffectCallback, on?: Dependencies) => current.effect(on, begin),
  useEffectEvent<A extends readonly unknown[], R>(run: (...given: A) => R) {
    const latest = hooks.useRef(run);
    latest.current = run;
    return (...given: A) => latest.current(...given);
  },
  useSyncExternalStore<T>(subscribe: (listener: () => void) => () => void, read: () => T): T {
    const { drawAgain } = current;
    const value = read();
    const shown = hooks.useRef({ value, read });
    shown.current = { value, read };
    current.effect([subscribe], () => {
      const look = () => {
        if (!Object.is(shown.current.read(), shown.current.value)) drawAgain();
      };
      look();
      return subscribe(look);
    });
    return value;
  },
  createContext: <T>(value: T) => ({ value }),
  useContext: <T>(context: Context<T>) => hooks.use(context),
  use: <T>(context: Context<T>) =>
    (current.contexts.has(context) ? current.contexts.get(context) : Reflect.get(context, 'value')) as T,
};

function areSame(before: Dependencies, now: Dependencies): boolean {
  return before !== undefined && now?.every((value, place) => Object.is(value, before[place])) === true;
}

import type { Context, EffectCallback } from 'react';

type Dependencies = readonly unknown[] | undefined;

interface Effect {
  dependencies: Dependencies;
  /** The callback to run after the current render. Undefined when the effect's dependencies haven't changed. */
  pendingCallback: EffectCallback | undefined;
  cleanUp: ReturnType<EffectCallback>;
}

/** The component whose function is running. The hooks below belong to it. */
let currentComponent: RenderedComponent;

/** A mounted component that is rendered without React. Its function can call the hooks below. */
export class RenderedComponent<Props = never> {
  private readonly hookStates: unknown[] = [];
  private readonly effects: Effect[] = [];
  private nextHookIndex = 0;

  constructor(
    private readonly component: (props: Props) => unknown,
    readonly contexts: ReadonlyMap<unknown, unknown>,
    /** Called when the component's state has changed and it must be rendered again. */
    readonly requestRender: () => void,
  ) {}

  render(props: Props): unknown {
    currentComponent = this;
    this.nextHookIndex = 0;
    return this.component(props);
  }

  /** Returns the state of the next hook in the component's function. The first render creates it. */
  getOrCreateHookState<T>(create: () => T): T {
    const place = this.nextHookIndex++;
    if (place === this.hookStates.length) this.hookStates.push(create());
    return this.hookStates[place] as T;
  }

  scheduleEffectIfChanged(dependencies: Dependencies, callback: EffectCallback): void {
    const effect = this.getOrCreateHookState(() => {
      const made: Effect = { dependencies, pendingCallback: callback, cleanUp: undefined };
      this.effects.push(made);
      return made;
    });
    if (!areSameDependencies(effect.dependencies, dependencies)) effect.pendingCallback = callback;
    effect.dependencies = dependencies;
  }

  cleanUpChangedEffects(): void {
    for (const { pendingCallback, cleanUp } of this.effects) if (pendingCallback) cleanUp?.();
  }

  runChangedEffects(): void {
    for (const effect of this.effects) {
      const { pendingCallback } = effect;
      effect.pendingCallback = undefined;
      if (pendingCallback) effect.cleanUp = pendingCallback();
    }
  }

  unmount(): void {
    for (const { cleanUp } of this.effects) cleanUp?.();
  }
}

/**
 * Runs the effects of components that were rendered together; children come before their parents. As in React, all
 * cleanups run before any new effect.
 */
export function cleanUpAndRunChangedEffects(components: readonly RenderedComponent[]): void {
  for (const one of components) one.cleanUpChangedEffects();
  for (const one of components) one.runChangedEffects();
}

/** Replacements for those React hooks that the engine and the simulated components use. */
export const hooks = {
  useState<T>(initialState: T | (() => T)) {
    const { requestRender } = currentComponent;
    return currentComponent.getOrCreateHookState(() => {
      const set = (value: T) => {
        if (Object.is(state[0], value)) return;
        state[0] = value;
        requestRender();
      };
      const state: [T, typeof set] = [initialState instanceof Function ? initialState() : initialState, set];
      return state;
    });
  },
  useRef: <T>(initialValue: T) => currentComponent.getOrCreateHookState(() => ({ current: initialValue })),
  useMemo<T>(calculate: () => T, dependencies: Dependencies): T {
    const memo = currentComponent.getOrCreateHookState(() => ({ value: calculate(), on: dependencies }));
    if (!areSameDependencies(memo.on, dependencies)) Object.assign(memo, { value: calculate(), on: dependencies });
    return memo.value;
  },
  useLayoutEffect: (callback: EffectCallback, dependencies?: Dependencies) =>
    currentComponent.scheduleEffectIfChanged(dependencies, callback),
  useEffectEvent<A extends readonly unknown[], R>(run: (...given: A) => R) {
    const latest = hooks.useRef(run);
    latest.current = run;
    return (...given: A) => latest.current(...given);
  },
  useSyncExternalStore<T>(subscribe: (listener: () => void) => () => void, read: () => T): T {
    const { requestRender } = currentComponent;
    const value = read();
    const shown = hooks.useRef({ value, read });
    shown.current = { value, read };
    currentComponent.scheduleEffectIfChanged([subscribe], () => {
      const renderIfChanged = () => {
        if (!Object.is(shown.current.read(), shown.current.value)) requestRender();
      };
      renderIfChanged();
      return subscribe(renderIfChanged);
    });
    return value;
  },
  createContext: <T>(value: T) => ({ value }),
  useContext: <T>(context: Context<T>) => hooks.use(context),
  use: <T>(context: Context<T>) =>
    (currentComponent.contexts.has(context)
      ? currentComponent.contexts.get(context)
      : Reflect.get(context, 'value')) as T,
};

function areSameDependencies(before: Dependencies, now: Dependencies): boolean {
  return before !== undefined && now?.every((value, place) => Object.is(value, before[place])) === true;
}

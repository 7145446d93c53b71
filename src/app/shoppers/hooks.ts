import type { Context, EffectCallback } from 'react';

type Dependencies = readonly unknown[] | undefined;

interface Effect {
  dependencies: Dependencies;
  /** The callback to run after the current render. Undefined when the effect's dependencies haven't changed. */
  pendingCallback: EffectCallback | undefined;
  cleanUp: ReturnType<EffectCallback>;
}

/**
 * The component whose function is running. When it calls one of the hooks below, the hook stores its state in this
 * component.
 */
let currentComponent: RenderedComponent;

/** A mounted component that is rendered without React. Component functions can call the hooks below. */
export class RenderedComponent<Props = never> {
  private readonly hookStates: unknown[] = [];
  private readonly effects: Effect[] = [];
  private nextHookIndex = 0;

  constructor(
    private readonly component: (props: Props) => unknown,
    readonly contexts: ReadonlyMap<unknown, unknown>,
    /** Called when the component must be rendered again because its state has changed. */
    readonly requestRender: () => void,
  ) {}

  render(props: Props): unknown {
    currentComponent = this;
    this.nextHookIndex = 0;
    return this.component(props);
  }

  /** Returns the state of the next hook in the component's function. The first render creates this state. */
  getOrCreateHookState<T>(create: () => T): T {
    const index = this.nextHookIndex++;
    const isFirstRender = index === this.hookStates.length;
    if (isFirstRender) this.hookStates.push(create());
    return this.hookStates[index] as T;
  }

  /** Runs the callback after the current render if the dependencies have changed since the last render. */
  scheduleEffect(callback: EffectCallback, dependencies: Dependencies): void {
    const effect = this.getOrCreateHookState(() => {
      const newEffect: Effect = { dependencies, pendingCallback: callback, cleanUp: undefined };
      this.effects.push(newEffect);
      return newEffect;
    });
    if (!areSameDependencies(effect.dependencies, dependencies)) effect.pendingCallback = callback;
    effect.dependencies = dependencies;
  }

  cleanUpChangedEffects(): void {
    for (const { pendingCallback, cleanUp } of this.effects) if (pendingCallback) cleanUp?.();
  }

  runPendingEffectCallbacks(): void {
    for (const effect of this.effects) {
      const { pendingCallback } = effect;
      effect.pendingCallback = undefined;
      if (pendingCallback) effect.cleanUp = pendingCallback();
    }
  }

  cleanUpAllEffects(): void {
    for (const { cleanUp } of this.effects) cleanUp?.();
  }
}

/**
 * Runs the effects of components that were rendered together. `components` has children before their parents. As in
 * React, all cleanups run before any new effect.
 */
export function cleanUpAndRunPendingEffects(components: readonly RenderedComponent[]): void {
  for (const component of components) component.cleanUpChangedEffects();
  for (const component of components) component.runPendingEffectCallbacks();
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
    const memo = currentComponent.getOrCreateHookState(() => ({ value: calculate(), dependencies }));
    if (!areSameDependencies(memo.dependencies, dependencies))
      Object.assign(memo, { value: calculate(), dependencies });
    return memo.value;
  },
  useLayoutEffect: (callback: EffectCallback, dependencies?: Dependencies) =>
    currentComponent.scheduleEffect(callback, dependencies),
  useEffectEvent<A extends readonly unknown[], R>(callback: (...args: A) => R) {
    const latest = hooks.useRef(callback);
    latest.current = callback;
    return (...args: A) => latest.current(...args);
  },
  useSyncExternalStore<T>(subscribe: (listener: () => void) => () => void, read: () => T): T {
    const { requestRender } = currentComponent;
    const value = read();
    const latest = hooks.useRef({ value, read });
    latest.current = { value, read };
    const startListening = () => {
      const renderIfChanged = () => {
        if (!Object.is(latest.current.read(), latest.current.value)) requestRender();
      };
      renderIfChanged();
      return subscribe(renderIfChanged);
    };
    currentComponent.scheduleEffect(startListening, [subscribe]);
    return value;
  },
  createContext: <T>(value: T) => ({ value }),
  useContext: <T>(context: Context<T>) => hooks.use(context),
  use: <T>(context: Context<T>) =>
    (currentComponent.contexts.has(context)
      ? currentComponent.contexts.get(context)
      : Reflect.get(context, 'value')) as T,
};

function areSameDependencies(previous: Dependencies, current: Dependencies): boolean {
  if (!previous || !current) return false;
  return current.every((value, index) => Object.is(value, previous[index]));
}

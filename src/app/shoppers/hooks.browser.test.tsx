import * as react from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { Listeners } from '../../engine/state/listeners';
import { cleanUpAndRunChangedEffects, hooks, RenderedComponent } from './hooks';

/** Records the events of all components of a test, in order. */
class Stage {
  readonly lines: string[] = [];
  private count = 0;
  private readonly listeners = new Listeners();

  constructor(readonly use: typeof hooks) {}

  readonly subscribe = (listener: () => void) => this.listeners.add(listener);
  readonly read = () => this.count;
  readonly change = () => {
    this.count++;
    this.listeners.notify();
  };
}

interface Props {
  readonly stage: Stage;
  readonly name: string;
  readonly given: number;
}

function useStory({ stage, name, given }: Props): void {
  const { use, lines } = stage;
  const note = (what: string) => void lines.push(`${name} ${what}`);
  const [kept, keep] = use.useState(() => given);
  const seen = use.useSyncExternalStore(stage.subscribe, stage.read);
  const drawings = use.useRef(0);
  drawings.current++;
  const double = use.useMemo(() => {
    note(`doubles ${given}`);
    return 2 * given;
  }, [given]);
  const tell = use.useEffectEvent((what: string) => note(`${what} with ${given} and ${seen}`));
  use.useLayoutEffect(() => {
    tell('begins');
    return () => tell('ends');
  }, [given]);
  use.useLayoutEffect(() => {
    note('is shown');
    if (given > 2 && kept !== given) keep(given);
    return () => note('is over');
  });
  note(`has ${kept}, ${double} and ${seen} in drawing ${drawings.current}`);
}

function Outer({ stage, given }: Omit<Props, 'name'>) {
  useStory({ stage, name: 'outer', given });
  return <Inner stage={stage} given={given} />;
}

function Inner({ stage, given }: Omit<Props, 'name'>) {
  useStory({ stage, name: 'inner', given });
  return null;
}

function playWithReact(): readonly string[] {
  const stage = new Stage(react as unknown as typeof hooks);
  const root = createRoot(document.createElement('div'));
  for (const given of [1, 2, 3]) {
    flushSync(() => root.render(<Outer stage={stage} given={given} />));
    flushSync(stage.change);
  }
  root.unmount();
  return stage.lines;
}

function playWithoutReact(): readonly string[] {
  const stage = new Stage(hooks);
  let isOld = false;
  const drawAgain = () => {
    isOld = true;
  };
  const outer = new RenderedComponent(useStory, new Map(), drawAgain);
  const inner = new RenderedComponent(useStory, new Map(), drawAgain);
  const draw = (given: number) => {
    do {
      isOld = false;
      outer.render({ stage, name: 'outer', given });
      inner.render({ stage, name: 'inner', given });
      cleanUpAndRunChangedEffects([inner, outer]);
    } while (isOld);
  };
  for (const given of [1, 2, 3]) {
    draw(given);
    stage.change();
    draw(given);
  }
  outer.unmount();
  inner.unmount();
  return stage.lines;
}

test('components live without React as they do with it', () => {
  const lines = playWithReact();
  expect(lines.length).toBeGreaterThan(50);
  expect(playWithoutReact()).toEqual(lines);
});

import { createContext, type ReactNode, useCallback, useContext, useLayoutEffect, useRef, useState } from 'react';
import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { PressArea } from '../buttons/Pressable';
import layout from '../layout/layout.module.css';
import css from './flipper.module.css';
import { FlipperActionDefinition, FlipperDefinition } from './laterDefinitions';

/** A card with two faces. It has the size of its front, and keeps what was typed into either face. */
export const flipper = component(FlipperDefinition, ({ front, back, flipOnTouchBack, durationMs }, self) => {
  const { card, isTurned, flip } = useFlip();
  const turned = isTurned ? css.turned : '';
  return (
    <Flip value={flip}>
      <div {...self.root} className={layout.box}>
        <div
          ref={card}
          className={`${layout.box} ${css.card} ${turned} ${look({ transitionDuration: `${durationMs}ms` })}`}
          data-testid={self.part('flipper_provider')}
        >
          <div className={`${layout.box} ${css.front}`} inert={isTurned}>
            <NodeView node={front} />
          </div>
          <PressArea
            className={`${layout.box} ${layout.limited} ${css.back}`}
            inert={!isTurned}
            onPress={flipOnTouchBack ? flip : undefined}
            testId={self.part('action_back_touch')}
          >
            <NodeView node={back} />
          </PressArea>
        </div>
      </div>
    </Flip>
  );
});

/** Turns the card that it stands on. Elsewhere it is just its child. */
export const flipperAction = component(FlipperActionDefinition, ({ child }, self) => (
  <FlipArea testId={self.root['data-testid']}>
    <NodeView node={child} />
  </FlipArea>
));

const Flip = createContext<(() => void) | undefined>(undefined);

function FlipArea({ testId, children }: { testId: string | undefined; children: ReactNode }): ReactNode {
  return (
    <PressArea className={`${layout.box} ${css.action}`} onPress={useContext(Flip)} testId={testId}>
      {children}
    </PressArea>
  );
}

/** Who taps while the card turns is not heard, however late a slow phone begins to turn it. */
function useFlip() {
  const card = useRef<HTMLDivElement>(null);
  const isTurning = useRef(false);
  const [isTurned, setTurned] = useState(false);
  const flip = useCallback(() => {
    if (isTurning.current) return;
    isTurning.current = true;
    setTurned((before) => !before);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each turn is a motion of its own
  useLayoutEffect(() => {
    const motions = card.current?.getAnimations() ?? [];
    void Promise.allSettled(motions.map(({ finished }) => finished)).then(() => {
      isTurning.current = false;
    });
  }, [isTurned]);
  return { card, isTurned, flip };
}

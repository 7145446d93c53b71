import { createContext, useCallback, useLayoutEffect, useRef } from 'react';
import { cssClass } from '../../design/cssClass';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { useRememberedValue } from '../../engine/nodes/useRememberedValue';
import { focusElementOrParentOfInput } from '../../engine/overlays/focus';
import { required, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import layout from '../layout/layout.module.css';
import css from './flipper.module.css';

const FlipperDefinition = record('FlipperDefinition', {
  ...header,
  /** The front of the card. The card is as large as its front. */
  front: required(bound.node()),
  /** The back of the card. */
  back: requiredOrNull(bound.node()),
  /** Has no effect. */
  skew: bound.boolean(false),
  /** Has no effect: fields inside the card always keep their text. */
  keepAlive: bound.boolean(true),
  /** Turns the card to its front again after a tap anywhere on its back. */
  flipOnTouchBack: bound.boolean(true),
  /** How long the card takes to turn over, in milliseconds. */
  durationMs: bound.integer(300),
});

/**
 * A card with two sides, which is as large as its front. Text that was entered on one side is kept while the other side
 * is visible.
 */
export const flipper = component(FlipperDefinition, ({ front, back, flipOnTouchBack, durationMs }, self) => {
  const { card, isTurned, flip } = useFlip(self);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another side is visible after each turn
  useLayoutEffect(() => {
    if (card.current) moveFocusToVisibleSide(card.current);
  }, [isTurned]);
  const turnedClass = isTurned ? css.turned : '';
  return (
    <FlipContext value={flip}>
      <div {...self.root} className={layout.box}>
        <div
          ref={card}
          className={`${layout.box} ${css.card} ${turnedClass} ${cssClass({ transitionDuration: `${durationMs}ms` })}`}
          data-testid={self.partName('flipper_provider')}
        >
          <div className={`${layout.box} ${css.front}`} inert={isTurned}>
            <NodeView node={front} />
          </div>
          <PressArea
            className={`${layout.box} ${layout.limited} ${css.back}`}
            inert={!isTurned}
            onPress={flipOnTouchBack ? flip : undefined}
            testId={self.partName('action_back_touch')}
          >
            <NodeView node={back} />
          </PressArea>
        </div>
      </div>
    </FlipContext>
  );
});

export const FlipContext = createContext<(() => void) | undefined>(undefined);

/**
 * Returns whether the card shows its back, and a function that turns the card. Taps during the animation are ignored.
 */
function useFlip(self: Self) {
  const card = useRef<HTMLDivElement>(null);
  const { value: isTurned, set: setTurned } = useRememberedValue('isTurned', self, () => false);
  const flip = useCallback(() => {
    const isTurning = Boolean(card.current?.getAnimations().length);
    // Two quick taps turn the card only once, even if the animation hasn't started yet: until the card is rendered
    // again, both taps set the same value.
    if (!isTurning) setTurned(!isTurned);
  }, [setTurned, isTurned]);
  return { card, isTurned, flip };
}

/**
 * Moves the focus to the visible side of the card, which is the one without `inert`. Otherwise, the focus would stay on
 * the hidden side when the shopper turns the card with the keyboard.
 */
function moveFocusToVisibleSide(card: HTMLElement): void {
  const visibleSide = card.querySelector(':scope > :not([inert])');
  const hiddenSide = card.querySelector(':scope > [inert]');
  if (hiddenSide?.contains(document.activeElement))
    focusElementOrParentOfInput(visibleSide?.querySelector('button:enabled') ?? visibleSide);
}

import { type ReactNode, useId } from 'react';
import { look } from '../../design/look';
import { RatingStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node } from '../../engine/nodes/node';
import type { Trigger } from '../../engine/nodes/settle';
import { integer, real, text } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { useInput } from '../input';
import { Fitted } from '../layout/fittedBox';
import { Icon } from '../pictures/Icon';
import css from './rating.module.css';
import { useSaved } from './useSaved';

const RatingStyleOverrides = record('RatingStyleOverrides', {
  iconSize: bound.real(),
  spacing: bound.real(),
  runSpacing: bound.real(),
  fullRatingWidgetColor: bound.oneOf(color)(),
  emptyRatingWidgetColor: bound.oneOf(color)(),
});

const RatingDefinition = record('RatingDefinition', {
  ...header,
  rating: bound.integer(0),
  minRating: bound.integer(0),
  itemCount: bound.integer(5),
  semanticLabel: bound.text(),
  fullRating: bound.node(),
  emptyRating: bound.node(),
  onSaved: action(),
  onChanged: action(),
  lowRatingThreshold: bound.integer(),
  highRatingThreshold: bound.integer(),
  lowRatingCallback: action(),
  highRatingCallback: action(),
  unselectedCallback: action(),
  formId: bound.text(''),
  allowUnselect: bound.truth(true),
  styleOverrides: nested(RatingStyleOverrides)(),
});

const RatingLegacyProperties = record('RatingLegacyProperties', {
  rating: integer(0),
  minRating: integer(0),
  itemCount: integer(5),
  iconSize: real(40),
  formId: text(''),
  semanticLabel: text(),
  fullRating: node(),
  emptyRating: node(),
  onChanged: action(),
  itemPadding: text(),
});

/** Nobody tells more stars apart, and thousands would hold up the page. */
const mostStars = 100;

/** A row of stars, or whatever the document has in their place. */
export const rating = component(
  RatingDefinition,
  ({ minRating, itemCount, allowUnselect, formId, semanticLabel, styleOverrides: own, ...properties }, self) => {
    const style = useStyle(RatingStyle, own);
    const choice = useInput(
      self,
      (now) => now.rating,
      (stars) => ({ [formId]: String(stars) }),
    );
    const group = useId();
    const count = Math.min(itemCount, mostStars);
    const { onChanged, onSaved, lowRatingThreshold = -1, highRatingThreshold = Number.POSITIVE_INFINITY } = properties;
    const now = choice.current();
    useSaved(choice.save, () => onSaved?.({}, undefined, { isFromForm: true }));
    const rate = (stars: number) => {
      const isTakenBack = stars === choice.current() && allowUnselect;
      choice.set(isTakenBack ? 0 : stars);
      const tell = (action: Trigger | undefined) => choice.run(action, String(stars));
      if (isTakenBack) return tell(properties.unselectedCallback);
      tell(onChanged);
      if (stars <= lowRatingThreshold) tell(properties.lowRatingCallback);
      else if (stars >= highRatingThreshold) tell(properties.highRatingCallback);
    };
    const symbol = (isFull: boolean): ReactNode => {
      const node = isFull ? properties.fullRating : properties.emptyRating;
      if (node) {
        return (
          <Fitted className={css.symbol}>
            <NodeView node={node} />
          </Fitted>
        );
      }
      const color = isFull ? 'fullRatingWidgetColor' : 'emptyRatingWidgetColor';
      return (
        <Icon
          name={isFull ? 'star' : 'star_border'}
          family="MaterialIcons"
          size={style.iconSize}
          color={style[color]}
        />
      );
    };
    const row = look({
      '--side': style.iconSize,
      columnGap: style.spacing,
      rowGap: style.runSpacing,
    });
    return (
      <div
        role="radiogroup"
        aria-label={semanticLabel}
        className={`${css.rating} ${row}`}
        data-testid={self.root['data-testid']}
      >
        {Array.from({ length: count }, (_, index) => index + 1).map((stars) => (
          <label key={stars} className={css.item} data-testid={self.part(`rating_bar_rating_${stars}`)}>
            <input
              type="radio"
              name={group}
              className={css.input}
              aria-label={`${stars} / ${count}`}
              checked={stars === now}
              disabled={stars < minRating}
              onClick={() => rate(stars)}
              // Browsers make no click of it where the radio is chosen already.
              onKeyUp={(event) => {
                if (event.key !== ' ' || stars !== now) return;
                event.preventDefault();
                rate(stars);
              }}
              onChange={() => {}}
            />
            {symbol(stars <= now)}
          </label>
        ))}
      </div>
    );
  },
  {
    older: {
      record: RatingLegacyProperties,
      rules: { 'styleOverrides.iconSize': { from: 'iconSize' } },
      style: 'if present',
    },
  },
);

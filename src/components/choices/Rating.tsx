/*
 * Draws a rating as a group of radio buttons, one per star, and reports what the shopper picks.
 * The number of stars is kept in the choice, and each render reads it to decide which radio is
 * checked and which symbols are full. A click goes through `rate`, which updates the choice before
 * it runs the matching callbacks.
 */
import { type ReactNode, useId } from 'react';
import { look } from '../../design/look';
import { RatingStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { component, useNodeScope } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { Icon } from '../pictures/Icon';
import { RatingDefinition, RatingLegacyProperties } from './definitions';
import css from './Rating.module.css';
import { useChoice } from './useChoice';
import { useSaved } from './useSaved';

/** A row of stars, or whatever the document has in their place. */
export const rating = component(
  RatingDefinition,
  ({ minRating, itemCount, allowUnselect, formId, semanticLabel, styleOverrides: own, ...properties }, self) => {
    const style = useStyle(RatingStyle);
    const choice = useChoice(self, (now) => now.rating);
    // Radios with the same name exclude each other, so each rating on a page needs a name of its
    // own.
    const group = useId();
    const { inputValues } = useNodeScope();
    const { onChanged, onSaved, lowRatingThreshold = -1, highRatingThreshold = Number.POSITIVE_INFINITY } = properties;
    const now = choice.current();
    useSaved(() => {
      // The values are added before `onSaved` runs, so that action already finds the current
      // rating.
      inputValues.add({ [formId]: String(choice.current()) });
      onSaved?.({}, undefined, { isFromForm: true });
    });
    const rate = (stars: number) => {
      const values = { [formId]: String(stars) };
      // A second tap on the current rating sets it to 0 and skips `onChanged` and both threshold
      // callbacks.
      if (stars === now && allowUnselect) {
        choice.choose(0);
        return properties.unselectedCallback?.(values, String(stars));
      }
      choice.choose(stars);
      onChanged?.(values, String(stars));
      // The low threshold wins where both match: with both at 2, a rating of 2 runs only the low
      // callback, and 4 only the high one. With the defaults neither runs, as ratings start at 1.
      if (stars <= lowRatingThreshold) properties.lowRatingCallback?.(values, String(stars));
      else if (stars >= highRatingThreshold) properties.highRatingCallback?.(values, String(stars));
    };
    const symbol = (isFull: boolean): ReactNode => {
      const node = isFull ? properties.fullRating : properties.emptyRating;
      if (node) return <NodeView node={node} />;
      const color = isFull ? 'fullRatingWidgetColor' : 'emptyRatingWidgetColor';
      return (
        <Icon
          name={isFull ? 'star' : 'star_border'}
          family="MaterialIcons"
          size={own?.iconSize ?? style.iconSize}
          color={own?.[color] ?? style[color]}
        />
      );
    };
    const row = look({
      '--side': own?.iconSize ?? style.iconSize,
      columnGap: own?.spacing ?? style.spacing,
      rowGap: own?.runSpacing ?? style.runSpacing,
    });
    // The radios listen to clicks because browsers send no change event for a radio that is
    // already checked, and that second tap removes a rating. The empty `onChange` keeps React from
    // warning about `checked` without a handler.
    return (
      <div
        role="radiogroup"
        aria-label={semanticLabel}
        className={`${css.rating} ${row}`}
        data-testid={self.root['data-testid']}
      >
        {Array.from({ length: itemCount }, (_, index) => index + 1).map((stars) => (
          <label key={stars} className={css.item} data-testid={self.part(`rating_bar_rating_${stars}`)}>
            <input
              type="radio"
              name={group}
              className={css.input}
              aria-label={`${stars} / ${itemCount}`}
              checked={stars === now}
              disabled={stars < minRating}
              onClick={() => rate(stars)}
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

import { type ReactNode, useId } from 'react';
import { cssClass } from '../../design/cssClass';
import { RatingStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, type NodeDefinition, node } from '../../engine/nodes/node';
import type { Trigger } from '../../engine/nodes/resolveProperties';
import { integer, real, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { ScaledToBox } from '../layout/fittedBox';
import { Icon } from '../pictures/Icon';
import { useInput } from '../useInput';
import css from './rating.module.css';
import { useFormValue } from './useFormValue';

const RatingStyleOverrides = record('RatingStyleOverrides', {
  /** In pixels. */
  iconSize: bound.real(),
  /** The space between two stars, in pixels. */
  spacing: bound.real(),
  /** The space between two rows in pixels, if the stars don't fit into one row. */
  runSpacing: bound.real(),
  /** The colour of the selected stars. */
  fullRatingWidgetColor: bound.oneOf(color)(),
  /** The colour of the stars that aren't selected. */
  emptyRatingWidgetColor: bound.oneOf(color)(),
});

const RatingDefinition = record('RatingDefinition', {
  ...header,
  /** How many stars are initially selected. */
  rating: bound.integer(0),
  /** The lowest number of stars that shoppers can select. */
  minRating: bound.integer(0),
  /** The number of stars, 100 at most. */
  itemCount: bound.integer(5),
  /** The name of the rating for screen readers. */
  semanticLabel: bound.text(),
  /** A node to show instead of a selected star. */
  fullRating: bound.node(),
  /** A node to show instead of a star that isn't selected. */
  emptyRating: bound.node(),
  /** The action that runs when the shopper submits the form that contains the rating. */
  onSaved: action(),
  /** The action that runs when the shopper selects a number of stars. */
  onChanged: action(),
  /** `lowRatingCallback` runs if the shopper selects this number of stars or fewer. */
  lowRatingThreshold: bound.integer(),
  /** `highRatingCallback` runs if the shopper selects this number of stars or more. */
  highRatingThreshold: bound.integer(),
  /** The action that runs after `onChanged` for a low rating. */
  lowRatingCallback: action(),
  /** The action that runs after `onChanged` for a high rating. */
  highRatingCallback: action(),
  /** The action that runs when the shopper removes the rating. `onChanged` doesn't run then. */
  unselectedCallback: action(),
  /** The name under which the number of stars is sent to the backend. */
  formId: bound.text(''),
  /** Whether a second tap on the same star removes the rating. */
  allowUnselect: bound.boolean(true),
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

/** Limits the number of stars, because thousands of stars in a document would block the page. */
const maxStars = 100;

/** A rating, shown as a row of stars. The document can replace the stars with other nodes. */
export const rating = component(
  RatingDefinition,
  ({ minRating, itemCount, allowUnselect, formId, semanticLabel, styleOverrides: overrides, ...properties }, self) => {
    const style = useStyle(RatingStyle, overrides);
    const choice = useInput(
      self,
      (latest) => latest.rating,
      (stars) => ({ [formId]: String(stars) }),
    );
    const group = useId();
    const count = Math.min(itemCount, maxStars);
    const { onChanged, onSaved, lowRatingThreshold = -1, highRatingThreshold = Number.POSITIVE_INFINITY } = properties;
    const selectedStars = choice.current();
    useFormValue(choice.addToRequest, () => onSaved?.({}, undefined, { isFromForm: true }));
    const rate = (stars: number) => {
      const isRemoved = stars === choice.current() && allowUnselect;
      choice.set(isRemoved ? 0 : stars);
      const runAction = (action: Trigger | undefined) => choice.run(action, String(stars));
      if (isRemoved) return runAction(properties.unselectedCallback);
      runAction(onChanged);
      if (stars <= lowRatingThreshold) runAction(properties.lowRatingCallback);
      else if (stars >= highRatingThreshold) runAction(properties.highRatingCallback);
    };
    const fullSymbol = properties.fullRating ? (
      <NodeSymbol node={properties.fullRating} />
    ) : (
      <Icon name="star" family="MaterialIcons" size={style.iconSize} color={style.fullRatingWidgetColor} />
    );
    const emptySymbol = properties.emptyRating ? (
      <NodeSymbol node={properties.emptyRating} />
    ) : (
      <Icon name="star_border" family="MaterialIcons" size={style.iconSize} color={style.emptyRatingWidgetColor} />
    );
    const rowClass = cssClass({
      '--side': style.iconSize,
      columnGap: style.spacing,
      rowGap: style.runSpacing,
    });
    return (
      <div
        role="radiogroup"
        aria-label={semanticLabel}
        className={`${css.rating} ${rowClass}`}
        data-testid={self.root['data-testid']}
      >
        {Array.from({ length: count }, (_, index) => index + 1).map((stars) => (
          <label key={stars} className={css.item} data-testid={self.partName(`rating_bar_rating_${stars}`)}>
            <input
              type="radio"
              name={group}
              className={css.input}
              aria-label={`${stars} / ${count}`}
              checked={stars === selectedStars}
              disabled={stars < minRating}
              onClick={() => rate(stars)}
              // A second press on the selected star removes the rating. Browsers send no "click" event if this press
              // comes from the space bar, so the key is handled here.
              onKeyUp={(event) => {
                if (event.key !== ' ' || stars !== selectedStars) return;
                event.preventDefault();
                rate(stars);
              }}
              onChange={() => {}}
            />
            {stars <= selectedStars ? fullSymbol : emptySymbol}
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

/** A symbol from the document, which the rating shows instead of a star. */
function NodeSymbol({ node }: { readonly node: NodeDefinition }): ReactNode {
  return (
    <ScaledToBox className={css.symbol}>
      <NodeView node={node} />
    </ScaledToBox>
  );
}

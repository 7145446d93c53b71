import { color, space } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { nested, record } from '../../records/record';
import css from './indicators.module.css';
import { PageDots } from './PageDots';

const IndicatorListStyleOverrides = record('IndicatorListStyleOverrides', {
  /** The space on both sides of each dot. */
  indicatorBetweenPadding: bound.oneOf(space)(),
  /** Has no effect. */
  indicatorSpacing: bound.oneOf(space)(),
  unselectedIndicatorColor: bound.oneOf(color)(),
  selectedIndicatorColor: bound.oneOf(color)(),
});

const IndicatorListDefinition = record('IndicatorListDefinition', {
  ...header,
  /** The position of the current page, counted from 0. */
  current: required(bound.integer(0)),
  /** The number of pages. */
  itemCount: required(bound.integer()),
  styleOverrides: nested(IndicatorListStyleOverrides)(),
});

/** A row of dots, one for each page. The dot of the current page is highlighted. */
export const indicatorList = component(
  IndicatorListDefinition,
  ({ current, itemCount, styleOverrides: overrides }, self) => (
    <div className={css.row} role="img" aria-label={`${current + 1} / ${itemCount}`}>
      <PageDots
        current={current}
        count={itemCount}
        color={overrides?.unselectedIndicatorColor}
        selectedColor={overrides?.selectedIndicatorColor}
        padding={overrides?.indicatorBetweenPadding}
        testId={self.root['data-testid']}
      />
    </div>
  ),
);

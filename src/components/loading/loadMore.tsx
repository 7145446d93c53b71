import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { CardStyle } from '../../design/styles/cards';
import { LoadMoreStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { space } from '../../design/tokens';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { oneOf } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import { LoadingDots } from '../buttons/LoadingDots';
import { cardClass } from '../cards/card';
import css from './loadMore.module.css';
import { SkeletonBox } from './skeletonLoader';

const LoadMoreStyleOverrides = record('LoadMoreStyleOverrides', {
  /** The space after the placeholder of the image. */
  squareSkeletonRightPadding: bound.oneOf(space)(),
  /** The space between the bars that stand in for lines of text. */
  rectangleSkeletonBottomPadding: bound.oneOf(space)(),
  /** The space above the bottom placeholder, if `loaderType` is "listProduct". */
  rectangleSkeletonTopPadding: bound.oneOf(space)(),
  /** The space above and below the placeholders of a grid. */
  gridSkeletonVerticalPadding: bound.oneOf(space)(),
});

const LoadMoreDefinition = record('LoadMoreDefinition', {
  ...header,
  /** The shape of the placeholder. Choose the shape that looks like the next items of the list. */
  loaderType: bound.oneOf(oneOf(['spinner', 'listTile', 'listProduct', 'gridTile']))('spinner'),
  /** A text for screen readers. */
  semanticLabel: bound.text(),
  styleOverrides: nested(LoadMoreStyleOverrides)(),
});

/** A placeholder at the end of a list while more items load. It has the same shape as the items. */
export const loadMore = component(
  LoadMoreDefinition,
  ({ loaderType, semanticLabel, styleOverrides: overrides }, self) => {
    const style = useStyle(LoadMoreStyle, overrides);
    const spacing = cssClass({
      '--after-picture': style.squareSkeletonRightPadding,
      '--between': style.rectangleSkeletonBottomPadding,
      '--above-last': style.rectangleSkeletonTopPadding,
      '--around-grid': style.gridSkeletonVerticalPadding,
    });
    const Shape = shapes[loaderType];
    return (
      <div {...self.root} {...ariaAttributes(semanticLabel)} className={`${css.more} ${spacing}`}>
        <Shape self={self} />
      </div>
    );
  },
);

interface ShapeProps {
  readonly self: Self;
}

const shapes: Readonly<
  Record<Resolved<RecordOf<typeof LoadMoreDefinition>>['loaderType'], (props: ShapeProps) => ReactNode>
> = {
  spinner: () => <LoadingDots />,
  listTile: ({ self }) => (
    <div className={css.row}>
      <SkeletonBox styleOverrides={{ height: 80, width: 100 }} testId={self.partName('skeleton_top')} />
      <div className={css.lines}>
        <SkeletonBox styleOverrides={{ height: 18 }} testId={self.partName('skeleton_middle_1')} />
        <SkeletonBox styleOverrides={{ height: 18 }} testId={self.partName('skeleton_middle_2')} />
        <SkeletonBox styleOverrides={{ height: 18 }} testId={self.partName('skeleton_bottom')} />
      </div>
    </div>
  ),
  listProduct: ProductPlaceholder,
  gridTile: () => (
    <div className={css.grid}>
      <SkeletonBox />
      <SkeletonBox />
    </div>
  ),
};

function ProductPlaceholder(): ReactNode {
  const style = useStyle(CardStyle);
  const card = { border: 'none', cornerRadius: 'radius4', elevation: 'elevation2' } as const;
  return (
    <div className={cardClass(card, style, style.padding)}>
      <div className={css.row}>
        <SkeletonBox styleOverrides={{ height: 100, width: 100 }} />
        <div className={css.lines}>
          <SkeletonBox styleOverrides={{ height: 32 }} />
          <SkeletonBox styleOverrides={{ height: 18 }} />
          <SkeletonBox styleOverrides={{ height: 18 }} />
        </div>
      </div>
      <SkeletonBox styleOverrides={{ height: 30 }} className={css.last} />
    </div>
  );
}

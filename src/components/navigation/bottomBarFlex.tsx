import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { BottomBarFlexStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node } from '../../engine/nodes/node';
import type { Props } from '../../engine/nodes/resolveProperties';
import { boolean, real, requiredOrNull, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import layout from '../layout/layout.module.css';
import css from './bars.module.css';

const BottomBarFlexStyleOverrides = record('BottomBarFlexStyleOverrides', {
  backgroundColor: bound.oneOf(color)(),
  /** The colour of the line at the top. */
  borderTopColor: bound.oneOf(color)(),
  /** The space to the left and right of the content, in pixels. Default: 0. */
  horizontalPadding: bound.real(),
  /** The space above and below the content, in pixels. */
  verticalPadding: bound.real(),
});

const BottomBarFlexDefinition = record('BottomBarFlexDefinition', {
  ...header,
  /** The content of the bar. */
  child: requiredOrNull(bound.node()),
  styleOverrides: nested(BottomBarFlexStyleOverrides)(),
});

const BottomBarFlexLegacyProperties = record('BottomBarFlexLegacyProperties', {
  horizontalPadding: real(),
  verticalPadding: real(),
  backgroundColor: text(),
  backgroudColor: text(),
  topBorder: boolean(true),
  child: requiredOrNull(node()),
});

type BottomBarProps = Props<typeof BottomBarFlexDefinition, { readonly children: ReactNode }>;

/** A bar at the bottom of a page. The bar can contain anything, such as a price and a button. */
export function BottomBar({ styleOverrides: overrides, testId, children }: BottomBarProps): ReactNode {
  const style = useStyle(BottomBarFlexStyle, overrides);
  // The border colour has one name in themes and another in documents.
  const borderColor = overrides?.borderTopColor ?? style.topBorderColor;
  const barClass = cssClass({
    alignItems: 'center',
    minHeight: style.minimumHeight,
    // Documents rely on the default of 0, which the manual promises. So the theme's `horizontalPadding` isn't used.
    paddingInline: overrides?.horizontalPadding ?? 0,
    paddingBlock: style.verticalPadding,
    backgroundColor: style.backgroundColor,
    borderTop: `1px solid ${borderColor}`,
  });
  return (
    <div className={`${layout.box} ${css.bottom} ${barClass}`} data-testid={testId}>
      {children}
    </div>
  );
}

export const bottomBarFlex = component(
  BottomBarFlexDefinition,
  ({ child, styleOverrides }, self) => (
    <BottomBar styleOverrides={styleOverrides} testId={self.root['data-testid']}>
      <NodeView node={child} />
    </BottomBar>
  ),
  {
    older: {
      record: BottomBarFlexLegacyProperties,
      rules: {
        'styleOverrides.backgroundColor': { from: ['backgroundColor', 'backgroudColor'], as: convertOlder.color },
        'styleOverrides.borderTopColor': {
          else: 'qx-color-interface-surface-clear',
          when: ({ topBorder }) => !topBorder,
        },
        'styleOverrides.horizontalPadding': { from: 'horizontalPadding' },
        'styleOverrides.verticalPadding': { from: 'verticalPadding' },
      },
    },
    padding: 'no',
  },
);

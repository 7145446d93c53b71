import { cssClass } from '../../design/cssClass';
import { HeaderStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header as common, node } from '../../engine/nodes/node';
import { boolean, real, required, requiredOrNull, text } from '../../records/codecs';
import { record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import layout from '../layout/layout.module.css';

const HeaderDefinition = record('HeaderDefinition', {
  ...common,
  /** A node before the title, such as an icon. */
  indicator: bound.node(),
  /** The title, as a node. */
  title: requiredOrNull(bound.node()),
  /** A node after the title, such as a short text. */
  info: bound.node(),
  /** The background colour. Default: none. */
  background: bound.oneOf(color)(),
  /** The space around the content, in pixels. */
  contentPadding: bound.real(0),
  /** Puts `info` below the title instead of next to it. */
  columnFormat: bound.boolean(false),
});

const HeaderLegacyProperties = record('HeaderLegacyProperties', {
  indicator: node(),
  title: required(node()),
  info: node(),
  background: text(),
  contentPadding: real(0),
  columnFormat: boolean(false),
});

/** The heading of a section: a title, with an optional node before it and another one after or below it. */
export const header = component(
  HeaderDefinition,
  (properties, self) => {
    const { indicator, title, info, background, contentPadding, columnFormat } = properties;
    const style = useStyle(HeaderStyle);
    const headingProps = { ...self.root, role: 'heading', 'aria-level': 2 };
    const boxClass = cssClass({ padding: contentPadding, backgroundColor: background });
    // `layout.row` always runs from left to right. In languages such as Arabic, a header must run from right to left,
    // so the direction is overridden.
    const rowClass = `${layout.row} ${layout.wide} ${cssClass({ flexDirection: 'row' })}`;
    const indicatorView = indicator && (
      <div className={cssClass({ marginInlineEnd: style.paddingRightIndicator })}>
        <NodeView node={indicator} />
      </div>
    );
    const titleView = (
      <div className={`${layout.share} ${cssClass({ minWidth: 'min(5rem, 50%)' })}`}>
        <NodeView node={title} />
      </div>
    );
    if (!columnFormat) {
      return (
        <div {...headingProps} className={`${rowClass} ${boxClass}`}>
          {indicatorView}
          {titleView}
          {info && (
            <div className={`${layout.box} ${cssClass({ marginTop: style.paddingTopInfo })}`}>
              <NodeView node={info} />
            </div>
          )}
        </div>
      );
    }
    return (
      <div
        {...headingProps}
        className={`${layout.column} ${layout.tall} ${boxClass} ${cssClass({ alignItems: 'flex-start' })}`}
      >
        <div className={rowClass}>
          {indicatorView}
          {titleView}
        </div>
        {info && (
          <div className={cssClass({ marginTop: style.paddingTopInfo, marginInlineStart: style.paddingLeftInfo })}>
            <NodeView node={info} />
          </div>
        )}
      </div>
    );
  },
  {
    older: { record: HeaderLegacyProperties, rules: { background: { from: 'background', as: convertOlder.color } } },
    padding: 'no',
  },
);

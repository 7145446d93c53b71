import { cssClass } from '../../design/cssClass';
import { leftOrRight } from '../../design/enumerations';
import { TableHeaderStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { color, fontFamily, fontSize, fontWeight, lineHeight, space } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { nested, record } from '../../records/record';
import { Icon, IconDefinition, iconPropsFromDocument } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './table.module.css';
import { TableCellFrame } from './tableCell';

const TableHeaderStyleOverrides = record('TableHeaderStyleOverrides', {
  /** The minimum height, in pixels. */
  height: bound.real(),
  /** In pixels. */
  minWidth: bound.real(),
  backgroundColor: bound.oneOf(color)(),
  fontFamily: bound.oneOf(fontFamily)(),
  fontSize: bound.oneOf(fontSize)(),
  lineHeight: bound.oneOf(lineHeight)(),
  fontWeight: bound.oneOf(fontWeight)(),
  labelColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  /** In pixels. */
  iconSize: bound.real(),
  /** The space below the line at the bottom of the cell. */
  dividerBottomMargin: bound.oneOf(space)(),
  /** The space between the content of the cell and the line below it. */
  dividerTopMargin: bound.oneOf(space)(),
});

const TableHeaderDefinition = record('TableHeaderDefinition', {
  ...header,
  label: bound.text(),
  alignment: bound.oneOf(leftOrRight)('left'),
  /** An icon before the text. */
  icon: nested(IconDefinition)(),
  /** A text for screen readers. A header with only an icon needs one. */
  semanticLabel: bound.text(),
  styleOverrides: nested(TableHeaderStyleOverrides)(),
});

/**
 * A header cell. In the first row of the table, it is the header of its column. In all other rows, it is the header of
 * its row.
 */
export const tableHeader = component(TableHeaderDefinition, ({ key, ...properties }, self) => {
  const { label, icon, styleOverrides: overrides } = properties;
  const style = useStyle(TableHeaderStyle, overrides);
  return (
    <TableCellFrame {...properties} self={self} style={style} background={style.backgroundColor}>
      {icon && (
        <div className={cssClass({ marginInlineEnd: style.iconRightPadding })}>
          <Icon
            {...iconPropsFromDocument(icon)}
            size={overrides?.iconSize ?? 'large'}
            color={style.iconColor}
            testId={self.partName('icon')}
          />
        </div>
      )}
      {label && (
        <Text
          fontFamily={style.fontFamily}
          fontSize={style.fontSize}
          lineHeight={style.lineHeight}
          fontWeight={style.fontWeight}
          color={style.labelColor}
          className={css.labels}
          isHeading={false}
          testId={self.partName('label')}
        >
          {label}
        </Text>
      )}
    </TableCellFrame>
  );
});

import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { leftOrRight, onOff } from '../../design/enumerations';
import { TableCellStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { type ColorToken, color, fontFamily, fontSize, fontWeight, lineHeight, space } from '../../design/tokens';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { oneOf, requiredOrNull } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import { Divider } from '../cards/Divider';
import { Text } from '../text/Text';
import css from './table.module.css';

const TableCellStyleOverrides = record('TableCellStyleOverrides', {
  /** The minimum height, in pixels. */
  height: bound.real(),
  /** In pixels. */
  minWidth: bound.real(),
  defaultBackgroundColor: bound.oneOf(color)(),
  /** The background colour if `cellHighlight` is "on". */
  highlightBackgroundColor: bound.oneOf(color)(),
  labelsColor: bound.oneOf(color)(),
  /** The maximum number of lines of each text. */
  labelsMaxLines: bound.integer(),
  topLabelFontFamily: bound.oneOf(fontFamily)(),
  topLabelFontSize: bound.oneOf(fontSize)(),
  topLabelLineHeight: bound.oneOf(lineHeight)(),
  topLabelFontWeight: bound.oneOf(fontWeight)(),
  bottomLabelFontFamily: bound.oneOf(fontFamily)(),
  bottomLabelFontSize: bound.oneOf(fontSize)(),
  bottomLabelLineHeight: bound.oneOf(lineHeight)(),
  bottomLabelFontWeight: bound.oneOf(fontWeight)(),
  /** The space below the line at the bottom of the cell. */
  dividerBottomMargin: bound.oneOf(space)(),
  /** The space between the content of the cell and the line below it. */
  dividerTopMargin: bound.oneOf(space)(),
});

const TableCellDefinition = record('TableCellDefinition', {
  ...header,
  /** The text of the cell. */
  label: requiredOrNull(bound.text()),
  /** A text above the label. It is only shown if `typographyStyle` is "double". */
  topLabel: bound.text(),
  /** A node before the text, such as an icon. */
  leftContent: bound.node(),
  /** A text for screen readers. */
  semanticLabel: bound.text(),
  /** "double" shows two texts: `topLabel` and `label`. */
  typographyStyle: bound.oneOf(oneOf(['single', 'double']))('single'),
  alignment: bound.oneOf(leftOrRight)('left'),
  /** "on" gives the cell another background colour. */
  cellHighlight: bound.oneOf(onOff)('off'),
  styleOverrides: nested(TableCellStyleOverrides)(),
});

/** A table cell with one or two texts, and an optional node before them. */
export const tableCell = component(TableCellDefinition, ({ key, ...properties }, self) => {
  const {
    label,
    topLabel,
    leftContent,
    typographyStyle,
    alignment,
    cellHighlight,
    styleOverrides: overrides,
  } = properties;
  const style = useStyle(TableCellStyle, overrides);
  const isDouble = typographyStyle === 'double';
  const fontSize = isDouble ? style.doubleVariantBottomLabelFontSize : style.defaultBottomLabelFontSize;
  const lineHeight = isDouble ? style.doubleVariantBottomLabelLineHeight : style.defaultBottomLabelLineHeight;
  const textProps = {
    align: textAligns[alignment],
    color: style.labelsColor,
    maxLines: style.labelsMaxLines,
    textOverflow: 'ellipsis',
    isHeading: false,
  } as const;
  const background = cellHighlight === 'on' ? style.highlightBackgroundColor : style.defaultBackgroundColor;
  return (
    <TableCellFrame {...properties} self={self} style={style} background={background}>
      {leftContent && (
        <div className={cssClass({ marginInlineEnd: style.leftContentRightPadding })}>
          <NodeView node={leftContent} />
        </div>
      )}
      <div className={css.labels}>
        {isDouble && topLabel && (
          <Text {...textStyleOfPart(style, 'topLabel')} {...textProps}>
            {topLabel}
          </Text>
        )}
        <Text
          {...textProps}
          fontFamily={style.bottomLabelFontFamily}
          fontSize={overrides?.bottomLabelFontSize ?? fontSize}
          minFontSize={overrides?.bottomLabelFontSize ?? fontSize}
          lineHeight={overrides?.bottomLabelLineHeight ?? lineHeight}
          fontWeight={style.bottomLabelFontWeight}
        >
          {label}
        </Text>
      </div>
    </TableCellFrame>
  );
});

const textAligns = { left: 'start', right: 'end' } as const;

interface TableCellFrameProps {
  readonly self: Self;
  readonly alignment: keyof typeof textAligns;
  readonly semanticLabel?: string | undefined;
  readonly style: Pick<
    TableCellStyle,
    'height' | 'minWidth' | 'dividerTopMargin' | 'dividerBottomMargin' | 'horizontalPadding'
  >;
  readonly background: ColorToken;
  readonly children: ReactNode;
}

/** The background of a table cell, and the line below its content. */
export function TableCellFrame(props: TableCellFrameProps): ReactNode {
  const { self, alignment, semanticLabel, style, background, children } = props;
  return (
    <div
      {...self.root}
      {...ariaAttributes(semanticLabel)}
      className={`${css.cell} ${cssClass({
        minHeight: style.height,
        minWidth: style.minWidth,
        backgroundColor: background,
      })}`}
    >
      <div
        className={`${css.content} ${cssClass({ justifyContent: textAligns[alignment], paddingInline: style.horizontalPadding })}`}
      >
        {children}
      </div>
      <Divider
        styleOverrides={{
          topMargin: style.dividerTopMargin,
          bottomMargin: style.dividerBottomMargin,
        }}
      />
    </div>
  );
}

import type { ReactNode } from 'react';
import { look } from '../../design/look';
import { TableCellStyle, TableHeaderStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import { component, type Self } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { Divider } from '../cards/Divider';
import { Icon, iconProps } from '../pictures/Icon';
import { Text } from '../text/Text';
import { TableCellDefinition, TableHeaderDefinition } from './definitions';
import css from './table.module.css';

/** One or two lines of a table's row, with something in front of them. */
export const tableCell = component(TableCellDefinition, ({ key, ...properties }, self) => {
  const { label, topLabel, leftContent, typographyStyle, alignment, cellHighlight, styleOverrides: own } = properties;
  const style = useStyle(TableCellStyle);
  const isDouble = typographyStyle === 'double';
  const fontSize = isDouble ? style.doubleVariantBottomLabelFontSize : style.defaultBottomLabelFontSize;
  const lineHeight = isDouble ? style.doubleVariantBottomLabelLineHeight : style.defaultBottomLabelLineHeight;
  const line = {
    align: sides[alignment],
    color: own?.labelsColor ?? style.labelsColor,
    maxLines: own?.labelsMaxLines ?? style.labelsMaxLines,
    textOverflow: 'ellipsis',
    isHeading: false,
  } as const;
  const background =
    cellHighlight === 'on'
      ? (own?.highlightBackgroundColor ?? style.highlightBackgroundColor)
      : (own?.defaultBackgroundColor ?? style.defaultBackgroundColor);
  return (
    <Cell {...properties} self={self} style={style} background={background}>
      {leftContent && (
        <div className={look({ marginInlineEnd: style.leftContentRightPadding })}>
          <NodeView node={leftContent} />
        </div>
      )}
      <div className={css.labels}>
        {isDouble && topLabel && (
          <Text
            {...line}
            fontFamily={own?.topLabelFontFamily ?? style.topLabelFontFamily}
            fontSize={own?.topLabelFontSize ?? style.topLabelFontSize}
            lineHeight={own?.topLabelLineHeight ?? style.topLabelLineHeight}
            fontWeight={own?.topLabelFontWeight ?? style.topLabelFontWeight}
          >
            {topLabel}
          </Text>
        )}
        <Text
          {...line}
          fontFamily={own?.bottomLabelFontFamily ?? style.bottomLabelFontFamily}
          fontSize={own?.bottomLabelFontSize ?? fontSize}
          minFontSize={own?.bottomLabelFontSize ?? fontSize}
          lineHeight={own?.bottomLabelLineHeight ?? lineHeight}
          fontWeight={own?.bottomLabelFontWeight ?? style.bottomLabelFontWeight}
        >
          {label}
        </Text>
      </div>
    </Cell>
  );
});

/** Heads a column of a table, or a row when it stands in one. */
export const tableHeader = component(TableHeaderDefinition, ({ key, ...properties }, self) => {
  const { label, icon, styleOverrides: own } = properties;
  const style = useStyle(TableHeaderStyle);
  return (
    <Cell {...properties} self={self} style={style} background={own?.backgroundColor ?? style.backgroundColor}>
      {icon && (
        <div className={look({ marginInlineEnd: style.iconRightPadding })}>
          <Icon
            {...iconProps(icon)}
            size={own?.iconSize ?? 'large'}
            color={own?.iconColor ?? style.iconColor}
            testId={self.part('icon')}
          />
        </div>
      )}
      {label && (
        <Text
          fontFamily={own?.fontFamily ?? style.fontFamily}
          fontSize={own?.fontSize ?? style.fontSize}
          lineHeight={own?.lineHeight ?? style.lineHeight}
          fontWeight={own?.fontWeight ?? style.fontWeight}
          color={own?.labelColor ?? style.labelColor}
          className={css.labels}
          isHeading={false}
          testId={self.part('label')}
        >
          {label}
        </Text>
      )}
    </Cell>
  );
});

const sides = { left: 'start', right: 'end' } as const;

type Measures = Pick<TableCellStyle, 'height' | 'minWidth' | 'dividerTopMargin' | 'dividerBottomMargin'>;

interface CellProps {
  readonly self: Self;
  readonly alignment: keyof typeof sides;
  readonly semanticLabel?: string | undefined;
  readonly style: Measures & Pick<TableCellStyle, 'horizontalPadding'>;
  readonly styleOverrides?: { readonly [K in keyof Measures]?: Measures[K] | undefined } | undefined;
  readonly background: ColorToken;
  readonly children: ReactNode;
}

/** What all cells have: a background, and a line below their content. */
function Cell(props: CellProps): ReactNode {
  const { self, alignment, semanticLabel, style, styleOverrides: own, background, children } = props;
  const label = semanticLabel ? { role: 'group', 'aria-label': semanticLabel } : {};
  return (
    <div
      {...self.root}
      {...label}
      className={`${css.cell} ${look({
        minHeight: own?.height ?? style.height,
        minWidth: own?.minWidth ?? style.minWidth,
        backgroundColor: background,
      })}`}
    >
      <div
        className={`${css.content} ${look({ justifyContent: sides[alignment], paddingInline: style.horizontalPadding })}`}
      >
        {children}
      </div>
      <Divider
        styleOverrides={{
          topMargin: own?.dividerTopMargin ?? style.dividerTopMargin,
          bottomMargin: own?.dividerBottomMargin ?? style.dividerBottomMargin,
        }}
      />
    </div>
  );
}

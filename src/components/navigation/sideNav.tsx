import { createContext, use, useLayoutEffect, useRef, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { iconFontFamily } from '../../design/enumerations';
import { SideNavItemStyle, SideNavStyle } from '../../design/styles/tabsAndMenus';
import { useStyle } from '../../design/ThemeScope';
import { type ColorToken, color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component, useNodeScope } from '../../engine/nodes/component';
import { bound, knownNameOf } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, type NodeDefinition } from '../../engine/nodes/node';
import { appText } from '../../platform/texts/appText';
import { real, required, requiredOrNull, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { IconButton } from '../buttons/IconButton';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { Icon, IconDefinition, iconPropsFromDocument } from '../pictures/Icon';
import { Text } from '../text/Text';
import { useNodesInContext } from '../useNodesInContext';
import css from './sideNav.module.css';

const SideNavStyleOverrides = record('SideNavStyleOverrides', {
  /** Has no effect. */
  footerSize: bound.integer(),
  /** The icon of the button that closes the menu. */
  backIcon: nested(IconDefinition)(),
  backIconFontFamily: bound.oneOf(iconFontFamily)(),
  /** The background colour of the entries that aren't selected. */
  itemColorNotSelected: bound.oneOf(color)(),
  /** The background colour of the selected entry. */
  itemColorSelected: bound.oneOf(color)(),
});

const SideNavDefinition = record('SideNavDefinition', {
  ...header,
  /** The name of the menu for screen readers. */
  semanticLabel: bound.text(),
  /** The position of the selected entry, counted from 0. With -1, no entry is selected. */
  selectedIndex: required(bound.integer(-1)),
  /** The entries. Each is a node whose parameters contain a `title`, an `icon` and, if needed, `styleOverrides`. */
  body: required(bound.nodes([])),
  /** Further entries, which stay at the bottom while the others scroll. */
  footer: bound.nodes(),
  /**
   * The action that runs when an entry is selected. The backend receives the position of the entry as `index`, counted
   * from 0. The entries of the footer come after those of the body.
   */
  onChanged: action(),
  styleOverrides: nested(SideNavStyleOverrides)(),
});

const SideNavItemStyleOverrides = record('SideNavItemStyleOverrides', {
  /** Has no effect. */
  iconColor: knownNameOf(color)(),
  fontSize: real(),
  fontFamily: text(),
  fontColor: knownNameOf(color)(),
  itemColorSelected: knownNameOf(color)(),
  itemColorNotSelected: knownNameOf(color)(),
  iconColorSelected: knownNameOf(color)(),
  iconColorNotSelected: knownNameOf(color)(),
});

const SideNavItemDefinition = record('SideNavItemDefinition', {
  ...header,
  /** Has no effect. */
  semanticLabel: text(),
  title: required(text()),
  icon: requiredOrNull(nested(IconDefinition)()),
  styleOverrides: nested(SideNavItemStyleOverrides)(),
});

/**
 * The menu in a page's drawer. Its footer stays visible while the other items scroll. A tap on an item closes the
 * drawer.
 */
export const sideNav = component(
  SideNavDefinition,
  ({ selectedIndex, body, footer, onChanged, semanticLabel, styleOverrides: overrides }, self) => {
    const style = useStyle(SideNavStyle);
    const { layer } = useNodeScope();
    const [selected, select] = useState(selectedIndex);
    const items = useNodesInContext(body, self);
    const footerItems = useNodesInContext(footer ?? noNodes, self);
    const list = useRef<HTMLDivElement>(null);
    // biome-ignore lint/correctness/useExhaustiveDependencies: the list scrolls to the selected item only when the drawer opens
    useLayoutEffect(() => {
      const selectedItem = list.current?.children[selected] as HTMLElement | undefined;
      if (list.current && selectedItem) list.current.scrollTop = selectedItem.offsetTop;
    }, []);

    const renderItem = (item: NodeDefinition, index: number, name: string) => {
      const isSelected = index === selected;
      const color = isSelected ? overrides?.itemColorSelected : overrides?.itemColorNotSelected;
      const onPress = () => {
        select(index);
        onChanged?.({ index: String(index) });
        layer.close();
      };
      return (
        <EntryContext key={index} value={{ isSelected, color, onPress, testId: self.partName(name) }}>
          <NodeView node={item} as={sideNavItem} />
        </EntryContext>
      );
    };
    return (
      <nav
        {...self.root}
        aria-label={semanticLabel}
        className={`${css.menu} ${cssClass({ background: style.backgroundColor })}`}
      >
        <div
          className={`${css.header} ${cssClass({ minHeight: style.headerHeight, paddingInlineStart: style.headerPaddingLeft })}`}
        >
          <IconButton
            icon={{
              name: overrides?.backIcon?.iconName ?? style.backIcon,
              family: overrides?.backIconFontFamily ?? style.backIconFontFamily,
            }}
            variant="inherit"
            label={appText('dismiss')}
            onTap={layer.close}
            testId={self.partName('back_button')}
          />
        </div>
        <div
          ref={list}
          className={`${css.list} ${cssClass({ paddingInline: `${style.listViewPaddingLeft} ${style.listViewPaddingRight}` })}`}
        >
          {items.map((item, index) => renderItem(item, index, `gesture_detector_${index}`))}
        </div>
        {footer && (
          <div
            className={`${css.footer} ${cssClass({
              paddingBlock: `${style.columnFooterPaddingTop} ${style.columnFooterPaddingBottom}`,
              paddingInline: `${style.columnFooterPaddingLeft} ${style.columnFooterPaddingRight}`,
            })}`}
          >
            {footerItems.map((item, index) =>
              renderItem(item, body.length + index, `gesture_detector_children_${index}`),
            )}
          </div>
        )}
      </nav>
    );
  },
  { padding: 'no' },
);

const noNodes: readonly NodeDefinition[] = [];

/** The state that the menu gives to each of its items. */
interface Entry {
  readonly isSelected?: boolean;
  readonly color?: ColorToken | undefined;
  readonly onPress?: () => void;
  readonly testId?: string | undefined;
}

const EntryContext = createContext<Entry>({});

const sideNavItem = component(
  SideNavItemDefinition,
  ({ title, icon, styleOverrides: overrides }) => {
    const { isSelected, color, onPress, testId } = use(EntryContext);
    const style = useStyle(SideNavItemStyle);
    const colors = isSelected
      ? {
          backgroundColor: overrides?.itemColorSelected ?? color ?? style.backgroundColorSelected,
          color: overrides?.iconColorSelected ?? style.itemIconColorSelected,
          '--text': overrides?.fontColor ?? style.itemTextColorSelected,
        }
      : {
          backgroundColor: overrides?.itemColorNotSelected ?? color ?? style.backgroundColorNotSelected,
          color: overrides?.iconColorNotSelected ?? style.itemIconColorNotSelected,
          '--text': overrides?.fontColor ?? style.itemTextColorNotSelected,
        };
    const itemClass = cssClass({
      ...colors,
      minHeight: style.itemSize,
      marginBlock: `${style.itemPaddingTop} ${style.itemPaddingBottom}`,
      borderRadius: style.itemRadius,
      paddingInlineStart: style.itemIconPaddingLeft,
    });
    const textClass = cssClass({
      width: `${style.itemTextPercentWidth * 100}%`,
      paddingInline: `${style.itemTextPaddingLeft} ${style.itemTextPaddingRight}`,
      paddingBlock: `${style.itemTextPaddingTop} ${style.itemTextPaddingBottom}`,
    });
    return (
      <UnstyledButton
        className={`${css.item} ${itemClass}`}
        aria-current={isSelected ? 'page' : undefined}
        onPress={onPress}
        testId={testId}
      >
        <Icon {...(icon && iconPropsFromDocument(icon))} size="large" color={undefined} label={undefined} />
        <span className={`${css.text} ${textClass}`}>
          <Text
            fontFamily={style.itemFontFamily}
            fontSize={style.itemFontSize}
            fontWeight={style.itemFontWeight}
            lineHeight={style.itemLineHeights}
            color="inherit"
            wrapWords={false}
            styleOverrides={{ fontSize: overrides?.fontSize, fontFamily: overrides?.fontFamily }}
          >
            {title}
          </Text>
        </span>
      </UnstyledButton>
    );
  },
  { padding: 'no' },
);

import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useId, useRef, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { onOff } from '../../design/enumerations';
import { TabsStyle } from '../../design/styles/tabsAndMenus';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { listWithGapsOf, oneOf, required, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { findCenteredPage } from '../scrolling/centerDistance';
import { useSharedScrollPosition } from '../scrolling/useSharedScrollPosition';
import { Text } from '../text/Text';
import css from './tabs.module.css';

const TabsStyleOverrides = record('TabsStyleOverrides', {
  /** The space before the first title in pixels, if `horizontalScroll` is "on". */
  spacer: bound.real(),
  /** The colour of the line below the selected title. */
  indicatorColor: bound.oneOf(color)(),
  /** Has no effect. */
  backgroundTabColor: bound.oneOf(color)(),
});

const TabsDefinition = record('TabsDefinition', {
  ...header,
  /** The text that screen readers announce for the whole row of titles. */
  semanticLabel: bound.text(),
  /** The space before the first title, if `horizontalScroll` is "on". */
  spacer: bound.oneOf(oneOf(['none', 'small', 'medium', 'large']))('none'),
  /** The titles, from left to right. */
  titles: required(listWithGapsOf(text)()),
  /**
   * With "off", the titles share the width of the screen equally. With "on", each title is as wide as its text, and the
   * row scrolls.
   */
  horizontalScroll: bound.oneOf(onOff)('off'),
  /** One node for each title, in the same order. */
  contents: required(bound.nodes([])),
  styleOverrides: nested(TabsStyleOverrides)(),
});

/** A row of titles, and below it one page for each title. Shoppers tap a title or swipe the pages. */
export const tabs = component(
  TabsDefinition,
  (properties, self) => {
    const { titles, contents, horizontalScroll, spacer, styleOverrides: overrides } = properties;
    // An invalid title is left out together with its page.
    const tabs = titles.flatMap((title, index) => (title === undefined ? [] : { title, page: contents[index] }));
    const style = useStyle(TabsStyle);
    const id = useId();
    const row = useRef<HTMLDivElement>(null);
    const pages = useRef<HTMLDivElement>(null);
    /**
     * The index of the page that is closest to the middle of the screen. It already changes during a swipe, not only at
     * the end.
     */
    const [centeredPage, setCenteredPage] = useState(0);
    // If the selected tab is gone because the backend has removed tabs, select the last remaining one.
    const selected = Math.min(centeredPage, Math.max(tabs.length - 1, 0));
    useSharedScrollPosition(pages, selected);
    useCenterSelectedTitle(row, selected);
    const spacing = overrides?.spacer ?? style[spacerStyles[spacer]];
    const barClass = cssClass({
      backgroundColor: style.backgroundTabColor,
      '--pressed': style.highlightColor,
      '--selected': style.selectedLabelColor,
      '--others': style.unselectedLabelColor,
      '--indicator': overrides?.indicatorColor ?? style.indicatorColor,
      '--count': String(tabs.length),
      paddingInlineStart: horizontalScroll === 'on' ? spacing : undefined,
    });
    return (
      <div {...self.root} className={css.tabs}>
        <div ref={row} className={`${css.bar} ${barClass}`}>
          <TabList
            titles={tabs.map(({ title }) => title)}
            isScrollable={horizontalScroll === 'on'}
            label={properties.semanticLabel}
            selected={selected}
            onSelect={(index) => scrollToPage(pages.current, index)}
            id={id}
            self={self}
          />
        </div>
        <div
          ref={pages}
          className={css.pages}
          data-testid={self.partName('tab_bar_view')}
          onScroll={({ currentTarget }) => setCenteredPage(findCenteredPage(currentTarget).page)}
        >
          {tabs.map(({ page }, index) => (
            <div
              // biome-ignore lint/suspicious/noArrayIndexKey: a page belongs to the title with the same index
              key={index}
              role="tabpanel"
              id={`${id}-page-${index}`}
              aria-labelledby={`${id}-${index}`}
              inert={index !== selected}
              className={css.page}
            >
              <NodeView node={page} />
            </div>
          ))}
        </div>
      </div>
    );
  },
  { padding: 'no' },
);

interface TabListProps {
  readonly titles: readonly string[];
  readonly isScrollable: boolean;
  readonly label: string | undefined;
  readonly selected: number;
  readonly onSelect: (index: number) => void;
  /** The prefix of the element ids that connect each title with its page. */
  readonly id: string;
  readonly self: Self;
}

function TabList({ titles, isScrollable, label, selected, onSelect, id, self }: TabListProps): ReactNode {
  const style = useStyle(TabsStyle);
  const maxTitleLength = Math.max(...titles.map((title) => title.length));
  // Titles are at most 60% of the screen wide. A wider title would push the short ones off the screen.
  const titleWidthClass = isScrollable
    ? cssClass({ fontSize: style.titleFontSize, minWidth: `min(${maxTitleLength * 0.5}em, 60vw)`, maxWidth: '60vw' })
    : '';
  const selectWithKeyboard = (event: KeyboardEvent) => {
    const next = findTabSelectedByKey(event, selected, titles.length);
    if (next === undefined) return;
    event.preventDefault();
    onSelect(next);
    event.currentTarget.querySelectorAll<HTMLElement>('[role=tab]')[next]?.focus();
  };
  return (
    <div
      role="tablist"
      aria-label={label}
      className={`${css.row} ${isScrollable ? css.scrolled : ''}`}
      data-testid={self.partName('tab_bar')}
      onKeyDown={selectWithKeyboard}
    >
      {titles.map((title, index) => (
        <UnstyledButton
          // biome-ignore lint/suspicious/noArrayIndexKey: two tabs can have the same title
          key={index}
          role="tab"
          id={`${id}-${index}`}
          aria-selected={index === selected}
          aria-controls={`${id}-page-${index}`}
          tabIndex={index === selected ? 0 : -1}
          className={`${css.tab} ${cssClass({ minHeight: style.tabHeight, paddingInline: style.labelHorizontalPadding, '--place': String(index) })}`}
          onPress={() => onSelect(index)}
          testId={self.partName(`tab_${index}`)}
        >
          <Text
            className={titleWidthClass}
            align="center"
            color="inherit"
            fontFamily={style.titleFontFamily}
            fontSize={style.titleFontSize}
            fontWeight={style.titleFontWeight}
          >
            {title}
          </Text>
        </UnstyledButton>
      ))}
    </div>
  );
}

const spacerStyles = {
  none: 'initialSpacerNoneSize',
  small: 'initialSpacerSmallSize',
  medium: 'initialSpacerMediumSize',
  large: 'initialSpacerLargeSize',
} as const;

/** Scrolls the row of titles so that the selected one is in the middle, or as near to it as possible. */
function useCenterSelectedTitle(row: RefObject<HTMLElement | null>, selected: number): void {
  useEffect(() => {
    const bar = row.current;
    const title = bar?.querySelectorAll<HTMLElement>('[role=tab]')[selected];
    if (bar && title) bar.scrollTo({ left: title.offsetLeft - (bar.clientWidth - title.offsetWidth) / 2 });
  }, [row, selected]);
}

/** Selects a tab: its page scrolls into the middle, as if the shopper had swiped there. */
function scrollToPage(pages: HTMLElement | null, index: number): void {
  const page = pages?.children[index] as HTMLElement | undefined;
  pages?.scrollTo({ left: page?.offsetLeft });
}

/** Returns the index of the tab that an arrow key, Home or End selects. */
function findTabSelectedByKey({ key, currentTarget }: KeyboardEvent, index: number, count: number): number | undefined {
  const nextKey = isRightToLeft(currentTarget) ? 'ArrowLeft' : 'ArrowRight';
  if (key === 'Home') return 0;
  if (key === 'End') return count - 1;
  if (key === nextKey) return (index + 1) % count;
  return key === 'ArrowLeft' || key === 'ArrowRight' ? (index + count - 1) % count : undefined;
}

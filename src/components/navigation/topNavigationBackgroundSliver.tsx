import { cssClass } from '../../design/cssClass';
import { topNavigationSliverType } from '../../design/enumerations';
import {
  SliverListStyle,
  SliverTopNavigationBackgroundSliverStyle,
  SliverTopNavigationImageSliverStyle,
} from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound, knownNameOf } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { boolean, real, required } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { Picture } from '../pictures/Picture';
import { Scroller } from '../scrolling/Scroller';
import layers from '../scrolling/sliverStackLinkedScroll.module.css';
import { TopNavigationDefinition, TopNavigationStyleOverrides } from './definitions';
import { SelectorRow } from './SelectorRow';
import { TopBar } from './TopBar';
import css from './topNavigationBackgroundSliver.module.css';

const TopNavigationBackgroundSliverStyleOverrides = record('TopNavigationBackgroundSliverStyleOverrides', {
  /** The colour of the bar and of the area below it. */
  topNavigationBackgroundColor: knownNameOf(color)(),
  titleColor: knownNameOf(color)(),
  backButtonIconColor: knownNameOf(color)(),
  /** The height of the coloured area or image below the bar, in pixels. */
  expandedHeight: real(),
  /** The height of the bar, in pixels. */
  collapsedHeight: real(),
  /** If true, the bar has a shadow. */
  hasElevation: boolean(),
});

const TopNavigationBackgroundSliverDefinition = record('TopNavigationBackgroundSliverDefinition', {
  ...header,
  title: required(bound.text('')),
  /** A text below the title. A tap on this text opens the `selectorItems` in a tray. */
  selectorText: bound.text(),
  /** The URL of the image, if `topNavigationType` is "image". */
  image: bound.text(),
  /** Hides the logo, and also the back button. */
  hideLogo: bound.boolean(false),
  /** Whether the content scrolls over a coloured area or over an image. */
  topNavigationType: bound.oneOf(topNavigationSliverType)('background'),
  /** The content of the page. */
  children: required(bound.nodes([])),
  /** Entries to choose from, such as periods of time. */
  selectorItems: bound.nodes([]),
  /** A node to show in the tray instead of `selectorHeader` and `selectorItems`. */
  selectorContentOverride: bound.node(),
  /** A node above the `selectorItems`. */
  selectorHeader: bound.node(),
  /** Closes the tray after an entry was selected. */
  willPopAfterSelect: bound.boolean(true),
  /**
   * The action that runs when an entry is selected. The backend receives the position of the entry as `index`, counted
   * from 0.
   */
  selectorAction: action(),
  /** Shifts the content by this number of pixels: down if the background is a colour, and up if it is an image. */
  overlapOffset: bound.real(0),
  styleOverrides: nested(TopNavigationBackgroundSliverStyleOverrides)(
    TopNavigationBackgroundSliverStyleOverrides.defaults,
  ),
});

/**
 * A whole page with a top bar. The content scrolls over a coloured area or an image, and then disappears behind the
 * bar.
 */
export const topNavigationBackgroundSliver = component(
  TopNavigationBackgroundSliverDefinition,
  ({ title, selectorText, image, hideLogo, selectorAction, styleOverrides: overrides, ...properties }, self) => {
    const hasImage = properties.topNavigationType === 'image';
    const backgroundStyle = useStyle(SliverTopNavigationBackgroundSliverStyle);
    const imageStyle = useStyle(SliverTopNavigationImageSliverStyle);
    const style = hasImage ? imageStyle : backgroundStyle;
    const listStyle = useStyle(SliverListStyle);
    const backgroundColor = overrides.topNavigationBackgroundColor ?? style.topNavigationBackgroundColor;
    const colors = {
      ...TopNavigationStyleOverrides.defaults,
      backgroundColor,
      titleColor: overrides.titleColor ?? style.titleColor,
      backButtonIconColor: overrides.backButtonIconColor ?? style.backButtonIconColor,
    };
    const pageClass = cssClass({
      '--top': listStyle.topPadding,
      '--side': listStyle.horizontalPadding,
      '--bar': overrides.collapsedHeight ?? style.collapsedHeight,
      '--background-height': overrides.expandedHeight ?? style.expandedHeight,
      '--overlap': properties.overlapOffset,
      '--color': backgroundColor,
      '--status-bar': backgroundColor,
      '--shadow': overrides.hasElevation ? 'qx-elevation-4' : undefined,
    });
    return (
      <Scroller
        self={self}
        part="linked_scroll"
        className={`${layers.layers} ${css.page} ${hasImage ? css.hasImage : ''} ${selectorText === undefined ? '' : css.hasSelector} ${pageClass}`}
      >
        <header className={css.bar} data-status-bar>
          <TopBar
            bar={{
              ...TopNavigationDefinition.defaults,
              title,
              hideLogo,
              alignment: 'center',
              logoAction: undefined,
              selectorAction: undefined,
              styleOverrides: colors,
            }}
            self={self}
          />
        </header>
        <div className={css.background}>
          {hasImage && image && <Picture path={image} fill={imageStyle.fill} className={css.picture} />}
          {selectorText !== undefined && (
            <div className={css.selector}>
              <SelectorRow
                text={selectorText}
                items={properties.selectorItems}
                header={properties.selectorHeader}
                content={properties.selectorContentOverride}
                willPopAfterSelect={properties.willPopAfterSelect}
                onSelect={(index, layer) => selectorAction?.({ index: String(index) }, undefined, { layer })}
                testId={self.partName(hasImage ? 'selector_image' : 'selector')}
              />
            </div>
          )}
        </div>
        <div className={`${layers.layer} ${css.content}`}>
          <NodeList nodes={properties.children} />
        </div>
      </Scroller>
    );
  },
  { padding: 'no' },
);

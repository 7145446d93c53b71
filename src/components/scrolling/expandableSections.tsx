import { useId } from 'react';
import { cssClass } from '../../design/cssClass';
import { expandableState, iconFontFamily } from '../../design/enumerations';
import { CardStyle } from '../../design/styles/cards';
import { ExpandableSectionsStyle } from '../../design/styles/lists';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { useRememberedValue } from '../../engine/nodes/useRememberedValue';
import { requiredOrNull } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { BoxShadowOverrides } from '../cards/boxShadow';
import { cardClass } from '../cards/card';
import { Divider } from '../cards/Divider';
import layout from '../layout/layout.module.css';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import { CollapsibleContent } from './CollapsibleContent';
import fold from './CollapsibleContent.module.css';
import css from './expandableSections.module.css';

const ExpandableSectionsStyleOverrides = record('ExpandableSectionsStyleOverrides', {
  iconColor: bound.oneOf(color)(),
  /** The icon after the title. */
  iconHeader: bound.text(),
  boxShadow: nested(BoxShadowOverrides)(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
});

const ExpandableSectionsDefinition = record('ExpandableSectionsDefinition', {
  ...header,
  /** The node that is shown while the card is open. */
  content: requiredOrNull(bound.node()),
  title: requiredOrNull(bound.text()),
  /** The name of the card for screen readers. */
  semanticLabel: bound.text(),
  /** Whether the card is open at first. "expandedWithDivider" also shows a line below the title. */
  state: bound.oneOf(expandableState)('collapsed'),
  /** The action that runs when the card opens or closes. The backend receives `isExpanded`: "true" or "false". */
  onHeaderTap: action(),
  /** How long opening and closing take, in milliseconds. */
  durationAnimation: bound.integer(300),
  styleOverrides: nested(ExpandableSectionsStyleOverrides)(),
});

/** A card with a title. A tap on the title shows or hides the content. */
export const expandableSections = component(
  ExpandableSectionsDefinition,
  ({ title, content, state, semanticLabel, onHeaderTap, durationAnimation, styleOverrides: overrides }, self) => {
    const style = useStyle(ExpandableSectionsStyle, overrides);
    const { value: isOpen, set: setOpen } = useRememberedValue('openness', self, () => state !== 'collapsed');
    const id = useId();
    const toggle = () => {
      // A tap during the animation always opens the card, even if it was opening already.
      const isMoving = document.getElementById(id)?.getAnimations().length;
      const willOpen = !isOpen || Boolean(isMoving);
      setOpen(willOpen);
      onHeaderTap?.({ isExpanded: String(willOpen) }, String(willOpen));
    };
    const cardClassName = cardClass(
      {
        border: 'none',
        cornerRadius: 'radius4',
        elevation: 'elevation2',
        styleOverrides: { boxShadow: overrides?.boxShadow },
      },
      useStyle(CardStyle),
      style.padding,
    );
    const contentClassName = cssClass({
      alignItems: 'flex-start',
      paddingLeft: style.paddingContentLeft,
      paddingRight: style.paddingContentRight,
      paddingBottom: style.paddingContentBottom,
    });
    return (
      <section {...self.root} className={`${css.section} ${cardClassName}`} aria-label={semanticLabel}>
        <UnstyledButton
          className={`${css.header} ${cssClass({ padding: style.paddingHeader, '--highlight': style.highlightColorHeader })}`}
          aria-expanded={isOpen}
          aria-controls={id}
          onPress={toggle}
          testId={self.partName('ink_well')}
        >
          <Text
            fontFamily={style.fontFamilyHeader}
            lineHeight={style.lineHeightsHeader}
            fontWeight={style.fontWeightsHeader}
            fontSize="qx-font-size-3"
            testId={self.partName('title')}
          >
            {title}
          </Text>
          <span className={`${fold.chevron} ${cssClass({ transitionDuration: `${durationAnimation}ms` })}`}>
            <Icon
              name={style.iconHeader}
              family={style.iconFontFamily}
              color={style.iconColor}
              testId={self.partName('icon')}
            />
          </span>
        </UnstyledButton>
        <CollapsibleContent id={id} isOpen={isOpen} durationMs={durationAnimation}>
          {state === 'expandedWithDivider' && (
            <div
              className={`${layout.box} ${cssClass({ paddingLeft: style.paddingDividerLeft, paddingRight: style.paddingDividerRight })}`}
            >
              <Divider
                styleOverrides={{
                  // A height of 0 stands for the thinnest possible line.
                  size: style.dividerHeight || 1,
                  color: style.dividerColor,
                  topMargin: style.paddingDividerTop,
                  bottomMargin: style.paddingDividerBottom,
                }}
              />
            </div>
          )}
          <div className={`${layout.column} ${contentClassName}`}>
            <NodeView node={content} />
          </div>
        </CollapsibleContent>
      </section>
    );
  },
);

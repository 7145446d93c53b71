import { useEffect, useId, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { alignment, crossAxisAlignment } from '../../design/enumerations';
import { type ColorToken, color, space } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import { header, node, nodes } from '../../engine/nodes/node';
import { useRememberedValue } from '../../engine/nodes/useRememberedValue';
import { boolean, required, requiredOrNull, text } from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import { convertOlder } from '../convertOlder';
import { gridAlignmentStyles } from '../layout/align';
import { flexAlignments } from '../layout/flex';
import layout from '../layout/layout.module.css';
import { Icon } from '../pictures/Icon';
import { CollapsibleContent } from './CollapsibleContent';
import fold from './CollapsibleContent.module.css';
import css from './expansionTile.module.css';

const ExpansionTileDefinition = record('ExpansionTileDefinition', {
  ...header,
  /** The title, as a node. */
  title: requiredOrNull(bound.node()),
  /** A node before the title, such as an icon. */
  leading: bound.node(),
  /** A node below the title. */
  subtitle: bound.node(),
  /** The nodes that are shown while the tile is open. */
  children: bound.nodes([]),
  /** The background colour while the tile is open. */
  backgroundColor: bound.oneOf(color)(),
  /** The background colour while the tile is closed. */
  collapsedBackgroundColor: bound.oneOf(color)(),
  /** A node after the title. Default: an arrow. */
  trailing: bound.node(),
  /** Whether the tile is open at first. */
  initiallyExpanded: bound.boolean(false),
  /** Keeps the children and their states while the tile is closed, so that actions can change them. */
  maintainState: bound.boolean(false),
  /** Has no effect. */
  tilePadding: bound.oneOf(space)(),
  /** The position of the children as a group. */
  expandedAlignment: bound.oneOf(alignment)('center'),
  /** How the children are aligned with each other. */
  expandedCrossAxisAlignment: bound.oneOf(crossAxisAlignment)('center'),
  /** The space around the children, and also around the title. */
  childrenPadding: bound.oneOf(space)(),
  /** The colour of the arrow while the tile is open. */
  iconColor: bound.oneOf(color)(),
  /** The colour of the arrow while the tile is closed. */
  collapsedIconColor: bound.oneOf(color)(),
  /** The colour of the texts in the header while the tile is open. Texts with their own colour aren't changed. */
  textColor: bound.oneOf(color)(),
  /** The colour of the texts in the header while the tile is closed. */
  collapsedTextColor: bound.oneOf(color)(),
});

const ExpansionTileLegacyProperties = record('ExpansionTileLegacyProperties', {
  title: required(node()),
  leading: node(),
  subtitle: node(),
  children: nodes([]),
  backgroundColor: text(),
  collapsedBackgroundColor: text(),
  trailing: node(),
  initiallyExpanded: boolean(false),
  maintainState: boolean(false),
  tilePadding: text(),
  expandedAlignment: text(),
  expandedCrossAxisAlignment: text(),
  childrenPadding: text(),
  iconColor: text(),
  collapsedIconColor: text(),
  textColor: text(),
  collapsedTextColor: text(),
});

const durationMs = 200;

/** A row that opens on a tap, and shows more content below itself. */
export const expansionTile = component(
  ExpansionTileDefinition,
  ({ title, subtitle, leading, trailing, children, childrenPadding: padding, ...properties }, self) => {
    const { value: isOpen, set: setOpen } = useRememberedValue('openness', self, () => properties.initiallyExpanded);
    /** The children stay in the document until the closing animation has ended. */
    const [isDrawn, setDrawn] = useState(isOpen);
    const id = useId();
    if (isOpen && !isDrawn) setDrawn(true);
    useEffect(() => {
      if (isOpen) return;
      const timer = setTimeout(() => setDrawn(false), durationMs);
      return () => clearTimeout(timer);
    }, [isOpen]);
    const chooseByState = (open?: ColorToken, closed?: ColorToken) => (isOpen ? open : closed);
    const tileClass = cssClass({
      backgroundColor: chooseByState(properties.backgroundColor, properties.collapsedBackgroundColor),
    });
    const color = chooseByState(properties.textColor, properties.collapsedTextColor);
    const contentClass = cssClass({ padding, alignItems: flexAlignments[properties.expandedCrossAxisAlignment] });
    return (
      <div {...self.root} className={`${css.tile} ${tileClass}`} data-open={isOpen || undefined}>
        <PressArea
          className={`${css.header} ${cssClass({ padding, color, '--text-color': color })}`}
          expanded={isOpen}
          onPress={() => setOpen(!isOpen)}
          buttonTestId={self.partName('expansion_tile')}
        >
          {leading && <NodeView node={leading} />}
          <div className={css.texts}>
            <NodeView node={title} />
            {subtitle && <NodeView node={subtitle} />}
          </div>
          {trailing ? (
            <NodeView node={trailing} />
          ) : (
            <span className={`${fold.chevron} ${cssClass({ transitionDuration: `${durationMs}ms` })}`}>
              <Icon name="chevron_down" color={chooseByState(properties.iconColor, properties.collapsedIconColor)} />
            </span>
          )}
        </PressArea>
        <CollapsibleContent id={id} isOpen={isOpen} durationMs={durationMs}>
          {(isDrawn || properties.maintainState) && (
            <div className={`${layout.aligned} ${cssClass(gridAlignmentStyles(properties.expandedAlignment))}`}>
              <div className={`${layout.column} ${contentClass}`}>
                <NodeList nodes={children} />
              </div>
            </div>
          )}
        </CollapsibleContent>
      </div>
    );
  },
  {
    older: {
      record: ExpansionTileLegacyProperties,
      rules: {
        backgroundColor: { from: 'backgroundColor', as: convertOlder.color },
        collapsedBackgroundColor: { from: 'collapsedBackgroundColor', as: convertOlder.color },
        iconColor: { from: 'iconColor', as: convertOlder.color },
        collapsedIconColor: { from: 'collapsedIconColor', as: convertOlder.color },
        textColor: { from: 'textColor', as: convertOlder.color },
        collapsedTextColor: { from: 'collapsedTextColor', as: convertOlder.color },
        childrenPadding: { from: 'childrenPadding', as: convertOlder.space },
        tilePadding: { from: 'tilePadding', as: convertOlder.space },
      },
    },
  },
);

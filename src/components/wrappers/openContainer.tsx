import { useId } from 'react';
import { cssClass } from '../../design/cssClass';
import { openContainerTransition } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { ActionDefinition, action } from '../../engine/actions/records';
import { component, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, type NodeDefinition, node } from '../../engine/nodes/node';
import { PageHost } from '../../engine/pages/PageHost';
import {
  boolean,
  integer,
  map,
  type Report,
  real,
  required,
  requiredOrNull,
  text,
  withFieldFactory,
} from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import { convertOlder } from '../convertOlder';
import layout from '../layout/layout.module.css';
import css from './openContainer.module.css';

/** An action that only sends its request. Its `reactions` and `queue` are ignored. */
const request = withFieldFactory<ActionDefinition>({ ...ActionDefinition, read: readRequest });

function readRequest(action: unknown, report?: Report): ActionDefinition {
  const { type, url, parameters, reactionsFallback, partialUpdatesFallback } = map.read(action);
  return ActionDefinition.read({ type, url, parameters, reactionsFallback, partialUpdatesFallback }, report);
}

const OpenContainerDefinition = record('OpenContainerDefinition', {
  ...header,
  /** The background colour of the box. */
  closedColor: bound.oneOf(color)('qx-color-interface-surface-clear'),
  /** The background colour of the page that opens when the box is tapped. */
  openColor: bound.oneOf(color)('qx-color-interface-surface-clear'),
  /** The background colour during the transition. */
  middleColor: bound.oneOf(color)('qx-color-interface-surface-clear'),
  /** The size of the shadow around the box, in pixels. */
  closedElevation: bound.real(1),
  /** Has no effect. */
  openElevation: bound.real(4),
  /**
   * The action that runs when the page closes. The app only sends the request of this action, and ignores its
   * `reactions` and `queue`.
   */
  onClosed: request(),
  /** If false, a tap doesn't open the page. */
  tappable: bound.boolean(true),
  /** How long the transition takes, in milliseconds. */
  transitionDuration: bound.integer(300),
  transitionType: bound.oneOf(openContainerTransition)('fade'),
  /** Has no effect. */
  useRootNavigator: bound.boolean(false),
  /** The page, as a node whose parameters are the page document: {"type": "page", "parameters": {"body": […]}}. */
  openChild: requiredOrNull(node()),
  /** The content of the closed box. Shoppers tap the box to open the page. */
  closedChild: required(node()),
});

const OpenContainerLegacyProperties = record('OpenContainerLegacyProperties', {
  closedColor: text('background'),
  openColor: text('background'),
  middleColor: text('background'),
  closedElevation: real(0),
  openElevation: real(4),
  onClosed: action(),
  tappable: boolean(true),
  transitionDuration: integer(300),
  transitionType: text('fade'),
  useRootNavigator: boolean(false),
  openChild: required(node()),
  closedChild: required(node()),
});

/** A box that opens a page when it is tapped. The document of that page is in the `parameters` of `openChild`. */
export const openContainer = component(
  OpenContainerDefinition,
  ({ closedChild, openChild, tappable, onClosed, ...properties }, self) => {
    const scope = useNodeScope();
    const pageClass = cssClass({
      background: properties.openColor,
      animationDuration: `${properties.transitionDuration}ms`,
      '--middle-color': properties.middleColor,
    });
    const id = useId();
    const open = ({ parameters }: NodeDefinition) =>
      scope.openPage(parameters, {
        id,
        view: (page) => (
          <div className={`${css.page} ${pageClass}`} data-transition={properties.transitionType}>
            <PageHost controller={page} />
          </div>
        ),
        onClose: onClosed,
      });
    const boxClass = cssClass({
      background: properties.closedColor,
      boxShadow: elevationShadow(properties.closedElevation),
    });
    return (
      <PressArea
        className={`${layout.box} ${layout.clipped} ${css.box} ${boxClass}`}
        onPress={openChild && tappable ? () => open(openChild) : undefined}
        testId={self.root['data-testid']}
      >
        <NodeView node={closedChild} />
      </PressArea>
    );
  },
  {
    older: {
      record: OpenContainerLegacyProperties,
      rules: {
        closedColor: { from: 'closedColor', as: convertOlder.color },
        openColor: { from: 'openColor', as: convertOlder.color },
        middleColor: { from: 'middleColor', as: convertOlder.color },
      },
    },
  },
);

/** Returns the CSS shadow of a box that seems to float above the page. The elevation is in pixels. */
function elevationShadow(elevation: number): string | undefined {
  return elevation > 0 ? `0 ${elevation / 2}px ${elevation * 2}px rgb(0 0 0 / 0.2)` : undefined;
}

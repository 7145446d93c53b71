import { useId } from 'react';
import { look } from '../../design/look';
import { component, useNodeScope } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { PageHost } from '../../engine/pages/PageHost';
import { PressArea } from '../buttons/Pressable';
import layout from '../layout/layout.module.css';
import { older } from '../older';
import { OpenContainerDefinition, OpenContainerLegacyProperties } from './laterDefinitions';
import css from './openContainer.module.css';

/** A box that opens into a page of its own. That page's document stands in the open child's parameters. */
export const openContainer = component(
  OpenContainerDefinition,
  ({ closedChild, openChild, tappable, onClosed, ...properties }, self) => {
    const scope = useNodeScope();
    const looks = look({
      background: properties.openColor,
      animationDuration: `${properties.transitionDuration}ms`,
      '--middle-color': properties.middleColor,
    });
    const id = useId();
    const open = () => {
      let close = () => {};
      scope.cover({
        id,
        modal: true,
        view(ground) {
          const opened = scope.openPage(openChild.parameters, ground);
          close = opened.close;
          return (
            <div className={`${css.page} ${looks}`} data-transition={properties.transitionType}>
              <PageHost controller={opened.page} />
            </div>
          );
        },
        onClose() {
          close();
          onClosed?.();
        },
      });
    };
    const box = look({ background: properties.closedColor, boxShadow: shadow(properties.closedElevation) });
    return (
      <PressArea
        className={`${layout.box} ${layout.clipped} ${css.box} ${box}`}
        onPress={tappable ? open : undefined}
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
        closedColor: { from: 'closedColor', as: older.color },
        openColor: { from: 'openColor', as: older.color },
        middleColor: { from: 'middleColor', as: older.color },
      },
    },
  },
);

/** How high the box floats above the page, in pixels. */
function shadow(elevation: number): string | undefined {
  return elevation > 0 ? `0 ${elevation / 2}px ${elevation * 2}px rgb(0 0 0 / 0.2)` : undefined;
}

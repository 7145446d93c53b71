import { look } from '../../design/look';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { IconButton } from '../buttons/IconButton';
import { iconProps } from '../pictures/Icon';
import { TopNavigationActionDefinition, TopNavigationActionLegacyProperties } from './definitions';
import { olderBackground, olderColor } from './olderKeys';

/** A button at the end of a top bar. */
export const topNavigationAction = component(
  TopNavigationActionDefinition,
  ({ icon, onPressed, semanticLabel, styleOverrides: own }, self) => {
    const style = useStyle(TopNavigationStyle);
    return (
      <div className={look({ marginInlineStart: own?.actionSpacing ?? style.actionSpacing })}>
        <IconButton
          icon={icon && iconProps(icon)}
          size={own?.size ?? style.actionSize}
          variant={own?.iconButtonVariant ?? style.actionVariant}
          styleOverrides={{
            iconColor: own?.iconColor,
            backgroundColor: own?.backgroundColor,
            backgroundColorBeingPressed: own?.backgroundColorBeingPressed,
            backgroundColorNotBeingPressed: own?.backgroundColorNotBeingPressed,
            iconColorBeingPressed: own?.iconColorBeingPressed ?? own?.iconColor,
            iconColorNotBeingPressed: own?.iconColorNotBeingPressed ?? own?.iconColor,
          }}
          label={semanticLabel}
          onTap={onPressed}
          testId={self.root['data-testid']}
        />
      </div>
    );
  },
  {
    older: {
      record: TopNavigationActionLegacyProperties,
      rules: {
        onPressed: { from: 'action' },
        'styleOverrides.iconColor': olderColor,
        'styleOverrides.iconColorBeingPressed': olderColor,
        'styleOverrides.iconColorNotBeingPressed': olderColor,
        'styleOverrides.backgroundColor': olderBackground,
        'styleOverrides.backgroundColorBeingPressed': olderBackground,
        'styleOverrides.backgroundColorNotBeingPressed': olderBackground,
      },
    },
  },
);

import { cssClass } from '../../design/cssClass';
import { iconButtonSize, iconButtonVariant } from '../../design/enumerations';
import { TopNavigationStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { color, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { IconButton } from '../buttons/IconButton';
import { LegacyIconProperties } from '../convertOlder';
import { IconDefinition, iconPropsFromDocument } from '../pictures/Icon';
import { olderBackground, olderColor } from './olderKeys';

const TopNavigationActionStyleOverrides = record('TopNavigationActionStyleOverrides', {
  /** The size of the button. */
  size: bound.oneOf(iconButtonSize)(),
  /** The variant of the button, with the same values as `variant` of an "iconButton". */
  iconButtonVariant: bound.oneOf(iconButtonVariant)(),
  /** The space before the button. */
  actionSpacing: bound.oneOf(space)(),
  iconColor: bound.oneOf(color)(),
  /** The colour of the icon during a tap. */
  iconColorBeingPressed: bound.oneOf(color)(),
  /** The colour of the icon in the variants "primary" and "secondary". Overrides `iconColor`. */
  iconColorNotBeingPressed: bound.oneOf(color)(),
  backgroundColor: bound.oneOf(color)(),
  /** The background colour during a tap. Only the variant "secondary" uses it. */
  backgroundColorBeingPressed: bound.oneOf(color)(),
  /** The background colour while the button isn't pressed. Only the variant "secondary" uses it. */
  backgroundColorNotBeingPressed: bound.oneOf(color)(),
});

const TopNavigationActionDefinition = record('TopNavigationActionDefinition', {
  ...header,
  icon: nested(IconDefinition)(),
  /** The action that runs on a tap. A button without an action is disabled. */
  onPressed: action(),
  /** The text for screen readers. */
  semanticLabel: bound.text(),
  styleOverrides: nested(TopNavigationActionStyleOverrides)(),
});

const TopNavigationActionLegacyProperties = record('TopNavigationActionLegacyProperties', {
  icon: nested(LegacyIconProperties)(),
  color: text(),
  backgroundColor: text(),
  action: action(),
  semanticLabel: text(),
  key: text(),
});

/** A button at the end of a top bar. */
export const topNavigationAction = component(
  TopNavigationActionDefinition,
  ({ icon, onPressed, semanticLabel, styleOverrides: overrides }, self) => {
    const style = useStyle(TopNavigationStyle, overrides);
    return (
      <div className={cssClass({ marginInlineStart: style.actionSpacing })}>
        <IconButton
          icon={icon && iconPropsFromDocument(icon)}
          size={overrides?.size ?? style.actionSize}
          variant={overrides?.iconButtonVariant ?? style.actionVariant}
          styleOverrides={{
            iconColor: overrides?.iconColor,
            backgroundColor: overrides?.backgroundColor,
            backgroundColorBeingPressed: overrides?.backgroundColorBeingPressed,
            backgroundColorNotBeingPressed: overrides?.backgroundColorNotBeingPressed,
            iconColorBeingPressed: overrides?.iconColorBeingPressed ?? overrides?.iconColor,
            iconColorNotBeingPressed: overrides?.iconColorNotBeingPressed ?? overrides?.iconColor,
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

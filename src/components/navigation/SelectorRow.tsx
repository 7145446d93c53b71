import type { ComponentProps, ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { iconFontFamily } from '../../design/enumerations';
import { TopNavigationBottomSelectorStyle } from '../../design/styles/tabsAndMenus';
import { useStyle } from '../../design/ThemeScope';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './SelectorRow.module.css';
import { SelectorTrayOpener } from './SelectorTrayOpener';

interface Props extends Omit<ComponentProps<typeof SelectorTrayOpener>, 'children'> {
  readonly text: string;
}

/**
 * A row with a small text below the title of a page. A tap on the row opens a tray in which shoppers select an item,
 * such as a delivery address.
 */
export function SelectorRow({ text, ...selection }: Props): ReactNode {
  const style = useStyle(TopNavigationBottomSelectorStyle);
  const { selectorIconFontFamily: family } = style;
  return (
    <SelectorTrayOpener {...selection}>
      <div className={`${css.row} ${cssClass({ gap: style.iconLeftPadding })}`}>
        <Text
          fontSize={style.fontSize}
          lineHeight={style.lineHeight}
          color={style.color}
          fontFamily={style.fontFamily}
          fontWeight={style.fontWeight}
          maxLines={1}
        >
          {text}
        </Text>
        <Icon
          name={style.selectorIconName}
          family={iconFontFamily.has(family) ? family : undefined}
          size="tiny"
          color="qx-custom-label-oncolor-primary"
        />
      </div>
    </SelectorTrayOpener>
  );
}

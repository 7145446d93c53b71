import { textOverflow } from '../../design/enumerations';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { parametersOf, plain } from '../../engine/nodes/fields';
import { header, keyText } from '../../engine/nodes/node';
import { integer, placesOf, required, text } from '../../records/kinds';
import { record } from '../../records/record';
import { PressArea } from '../buttons/Pressable';
import { useInput } from '../input';
import { useTray } from '../overlays/useTray';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import { type Picked, placeOf } from './picked';
import css from './selectPoc.module.css';
import { TrayList } from './TrayList';
import { TrayOption } from './TrayOption';

const SelectPocItemDefinition = record('SelectPocItemDefinition', {
  ...header,
  id: required(text()),
  poc: required(text()),
  subText: text(),
  textOverflow: plain(textOverflow)(),
  semanticLabel: text(),
  skeleton: text(),
});

const SelectPocDefinition = record('SelectPocDefinition', {
  ...header,
  selectedIndex: integer(),
  children: required(placesOf(parametersOf(SelectPocItemDefinition))()),
  title: text(''),
  /** Without effect. */
  subTextLabel: text(),
  /** Gets the "id" of the chosen one as "pocId". */
  action: action(),
  /** Without effect. */
  semanticTitle: text(),
  semanticClose: text(),
  semanticLabel: text(),
});

/** Where the order goes: the chosen delivery point, and a tray with all of them. */
export const selectPoc = component(
  SelectPocDefinition,
  ({ children: points, title, semanticClose, semanticLabel, action }, self) => {
    const ids = points.map((point) => point?.id ?? '');
    const choice = useInput(
      self,
      ({ selectedIndex: index = 0 }): Picked => ({ index }),
      (picked) => ({ pocId: ids[placeIn(picked)] ?? '', index_poc: String(placeIn(picked)) }),
    );
    const placeIn = (picked: Picked) => {
      const chosen = placeOf(picked, ids);
      return chosen in points ? chosen : 0;
    };
    const place = placeIn(choice.current());
    const tray = useTray(self, {
      trayType: 'fixedHeader',
      list: true,
      title,
      semanticClose,
      testId: self.part('tray'),
    });
    const choose = (index: number) => {
      const { id = '', skeleton = null } = points[index] ?? {};
      choice.set({ index, value: id });
      action?.({ ...choice.sent(), skeleton });
    };
    return (
      <>
        <PressArea
          className={css.face}
          label={semanticLabel && `${semanticLabel} ${points[place]?.poc ?? ''}`}
          onPress={tray.open}
          testId={self.root['data-testid']}
          buttonTestId={self.part('gesture_detector')}
        >
          <Text
            className={css.name}
            maxLines={2}
            textOverflow="ellipsis"
            fontSize="qx-font-size-5"
            minFontSize="qx-font-size-5"
            fontWeight="qx-font-weight-semibold"
            testId={self.part('poc')}
          >
            {/* Another place must not stand for one that can't be read. */}
            {points[place]?.poc ?? title}
          </Text>
          {points.length > 1 && <Icon name="chevron_down" size="medium" testId={self.part('icon')} />}
        </PressArea>
        {tray.draw(
          <TrayList>
            {points.flatMap((point, index) =>
              point ? (
                <TrayOption
                  // biome-ignore lint/suspicious/noArrayIndexKey: two places may have one id
                  key={index}
                  text={point.poc}
                  subText={point.subText}
                  leadingIcon={index === place ? check : undefined}
                  selected={index === place}
                  last={index === points.length - 1}
                  semanticLabel={point.semanticLabel}
                  textOverflow={point.textOverflow}
                  onChoose={() => choose(index)}
                  testId={keyText(point)}
                />
              ) : (
                []
              ),
            )}
          </TrayList>,
        )}
      </>
    );
  },
);

const check = { iconName: 'check' };

import { textOverflow } from '../../design/enumerations';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { lenientEnumeration, parametersOfNode } from '../../engine/nodes/fields';
import { header, keyText } from '../../engine/nodes/node';
import { integer, listWithGapsOf, required, text } from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/Pressable';
import { useInput } from '../input';
import { useTray } from '../overlays/useTray';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import { findCurrentIndex, type PickedOption } from './pickedOption';
import css from './selectPoc.module.css';
import { TrayList } from './TrayList';
import { TrayOption } from './TrayOption';

/** A delivery address, store or account that can be selected. */
const SelectPocItemDefinition = record('SelectPocItemDefinition', {
  ...header,
  /** The id that is sent to the backend as `pocId`. */
  id: required(text()),
  /** The name that shoppers read. */
  poc: required(text()),
  /** A second line in a smaller font. */
  subText: text(),
  /** What happens to a name that is too long. */
  textOverflow: lenientEnumeration(textOverflow)(),
  /** The text for screen readers. Default: the name. */
  semanticLabel: text(),
  /** The name of the placeholder page to show until the response to `action` arrives. */
  skeleton: text(),
});

const SelectPocDefinition = record('SelectPocDefinition', {
  ...header,
  /** The position of the selected address, store or account, counted from 0. Default: the first. */
  selectedIndex: integer(),
  /** The addresses, stores or accounts, as nodes of the type "poc". */
  children: required(listWithGapsOf(parametersOfNode(SelectPocItemDefinition))()),
  /** The title of the tray that lists the addresses, stores or accounts. */
  title: text(''),
  /** Has no effect. */
  subTextLabel: text(),
  /**
   * The action that runs when the shopper selects an address, store or account. The backend receives its `id` as
   * `pocId`.
   */
  action: action(),
  /** Has no effect. */
  semanticTitle: text(),
  /** The text of the button that closes the tray, for screen readers. */
  semanticClose: text(),
  /** A text for screen readers before the name of the selected address, store or account. */
  semanticLabel: text(),
});

/** Shows the selected address, store or account. A tap opens a tray where the shopper can select another one. */
export const selectPoc = component(
  SelectPocDefinition,
  ({ children: points, title, semanticClose, semanticLabel, action }, self) => {
    const ids = points.map((point) => point?.id ?? '');
    const choice = useInput(
      self,
      ({ selectedIndex: index = 0 }): PickedOption => ({ index }),
      (picked) => ({ pocId: ids[indexOrFirst(picked)] ?? '', index_poc: String(indexOrFirst(picked)) }),
    );
    const indexOrFirst = (picked: PickedOption) => {
      const chosen = findCurrentIndex(picked, ids);
      return chosen in points ? chosen : 0;
    };
    const place = indexOrFirst(choice.current());
    const tray = useTray(self, {
      trayType: 'fixedHeader',
      list: true,
      title,
      semanticClose,
      testId: self.partName('tray'),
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
          buttonTestId={self.partName('gesture_detector')}
        >
          <Text
            className={css.name}
            maxLines={2}
            textOverflow="ellipsis"
            fontSize="qx-font-size-5"
            minFontSize="qx-font-size-5"
            fontWeight="qx-font-weight-semibold"
            testId={self.partName('poc')}
          >
            {/* Another place must not stand for one that can't be read. */}
            {points[place]?.poc ?? title}
          </Text>
          {points.length > 1 && <Icon name="chevron_down" size="medium" testId={self.partName('icon')} />}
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
                  leadingIcon={index === place ? checkIcon : undefined}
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

const checkIcon = { iconName: 'check' };

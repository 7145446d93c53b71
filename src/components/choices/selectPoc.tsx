import { textOverflow } from '../../design/enumerations';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { knownNameOf, parametersOfChildNode } from '../../engine/nodes/fields';
import { getNodeKey, header } from '../../engine/nodes/node';
import { integer, listWithGapsOf, required, text } from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import { useTray } from '../overlays/useTray';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import { useInput } from '../useInput';
import { LazyTrayList } from './LazyTrayList';
import { findOptionIndex, type PickedOption } from './pickedOption';
import css from './selectPoc.module.css';
import { TrayOption } from './TrayOption';

/** A delivery address, store or account that can be selected. */
const SelectPocItemDefinition = record('SelectPocItemDefinition', {
  ...header,
  /** The id that is sent to the backend as `pocId`. */
  id: required(text()),
  /** The name of the address, store or account, as shoppers read it. */
  poc: required(text()),
  /** A second line in a smaller font. */
  subText: text(),
  /** What happens to a name that is too long. */
  textOverflow: knownNameOf(textOverflow)(),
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
  children: required(listWithGapsOf(parametersOfChildNode(SelectPocItemDefinition))()),
  /** The title of the tray that lists the addresses, stores or accounts. */
  title: text(''),
  /** Has no effect. */
  subTextLabel: text(),
  /**
   * The action that runs when the shopper selects an address, store or account. The backend receives the `id` of the
   * selected entry as `pocId`.
   */
  action: action(),
  /** Has no effect. */
  semanticTitle: text(),
  /** The text of the button that closes the tray, for screen readers. */
  semanticClose: text(),
  /** The text that screen readers read before the name of the selected address, store or account. */
  semanticLabel: text(),
});

/** Shows the selected address, store or account. A tap opens a tray where the shopper can select another one. */
export const selectPoc = component(
  SelectPocDefinition,
  ({ children: entries, title, semanticClose, semanticLabel, action }, self) => {
    const ids = entries.map((entry) => entry?.id ?? '');
    const selection = useInput(
      self,
      ({ selectedIndex: index = 0 }): PickedOption => ({ index }),
      (option) => ({ pocId: ids[indexOrFirst(option)] ?? '', index_poc: String(indexOrFirst(option)) }),
    );
    const indexOrFirst = (option: PickedOption) => {
      const currentIndex = findOptionIndex(option, ids);
      return currentIndex in entries ? currentIndex : 0;
    };
    const selectedIndex = indexOrFirst(selection.current());
    const tray = useTray(self, {
      trayType: 'fixedHeader',
      list: true,
      title,
      semanticClose,
      testId: self.partName('tray'),
    });
    const select = (index: number) => {
      const { id = '', skeleton = null } = entries[index] ?? {};
      selection.set({ index, value: id });
      action?.({ ...selection.sent(), skeleton });
    };
    return (
      <>
        <PressArea
          className={css.face}
          label={semanticLabel && `${semanticLabel} ${entries[selectedIndex]?.poc ?? ''}`}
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
            {/* If the selected entry is invalid, show the title. The name of another entry would be wrong. */}
            {entries[selectedIndex]?.poc ?? title}
          </Text>
          {entries.length > 1 && <Icon name="chevron_down" size="medium" testId={self.partName('icon')} />}
        </PressArea>
        {tray.draw(
          <LazyTrayList>
            {entries.flatMap((entry, index) =>
              entry ? (
                <TrayOption
                  // biome-ignore lint/suspicious/noArrayIndexKey: two entries may have the same id
                  key={index}
                  text={entry.poc}
                  subText={entry.subText}
                  leadingIcon={index === selectedIndex ? checkIcon : undefined}
                  selected={index === selectedIndex}
                  last={index === entries.length - 1}
                  semanticLabel={entry.semanticLabel}
                  textOverflow={entry.textOverflow}
                  onChoose={() => select(index)}
                  testId={getNodeKey(entry)}
                />
              ) : (
                []
              ),
            )}
          </LazyTrayList>,
        )}
      </>
    );
  },
);

const checkIcon = { iconName: 'check' };

/*
 * Renders a collapsible block for each purpose, with the first one open, and a switch for each
 * contact channel. The switches show the choices from `purposes`, overlaid with those changed
 * here. Only the changes are kept as state, and the save button hands them to `onSave`, as an
 * empty list if no switch was touched.
 */
import { type ReactNode, useState } from 'react';
import { Button } from '../../components/buttons/Button';
import { Switch } from '../../components/choices/Switch';
import { Icon } from '../../components/pictures/Icon';
import { Text } from '../../components/text/Text';
import { ConsentQuestion, SwitchRow } from './ConsentSheet';
import css from './ConsentSheet.module.css';
import { type ContactChoice, isForSameOption, mergeChoices } from './choices';
import type { ContactConsentTexts, Purpose } from './purposes';

interface Props {
  readonly texts: ContactConsentTexts;
  readonly purposes: readonly Purpose[];
  readonly onSave: (changes: readonly ContactChoice[]) => void;
}

/** Lets shoppers choose for which purposes the shop may contact them, and how. Nothing changes until they save. */
export function Preferences({ texts, purposes, onSave }: Props): ReactNode {
  // Holds at most one entry per option, because `mergeChoices` replaces an earlier change. A
  // switch turned on and off again stays listed, with `enabled` 0.
  const [changes, setChanges] = useState<readonly ContactChoice[]>([]);
  // An untouched choice with `enabled` -1 looks switched off, like 0, but isn't passed to
  // `onSave`.
  const changedOrStored = (choice: ContactChoice) =>
    changes.find((change) => isForSameOption(change, choice)) ?? choice;
  // Starts from `before`, not `changes`, so that two changes before the next render both count.
  const change = (choice: ContactChoice) => (isOn: boolean) =>
    setChanges((before) => mergeChoices(before, [{ ...choice, enabled: isOn ? 1 : 0 }]));
  return (
    <ConsentQuestion
      title={texts.title}
      text={texts.message}
      buttons={<Button size="large" shrinkWrapText={false} text={texts.save} onTap={() => onSave(changes)} />}
    >
      {purposes.map(({ id, label, description, channels }, index) => (
        <details key={id} className={css.purpose} open={index === 0} data-testid={`NotificationsTile_${id}`}>
          <summary>
            <Text fontWeight="qx-font-weight-semibold">{label}</Text>
            <Icon name="chevron_down" />
          </summary>
          <Text fontSize="qx-font-size-2">{description}</Text>
          {channels.map(({ label: channel, choice }) => (
            <SwitchRow key={`${choice.purposeCategoryId} ${choice.categoryOptionId}`} label={channel} text="">
              <Switch
                checked={changedOrStored(choice).enabled === 1}
                onChange={change(choice)}
                label={`${label}: ${channel}`}
              />
            </SwitchRow>
          ))}
        </details>
      ))}
    </ConsentQuestion>
  );
}

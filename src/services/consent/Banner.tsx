import { type ReactNode, useState } from 'react';
import { Button } from '../../components/buttons/Button';
import { Switch } from '../../components/choices/Switch';
import { boolean, type JsonMap, listOf, required, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { ConsentQuestion, SwitchRow } from './ConsentSheet';

const Category = record('ConsentCategory', {
  id: required(text()),
  name: text(''),
  text: text(''),
  /** If true, the shop can't work without this category, so shoppers can't refuse it. */
  alwaysOn: boolean(false),
});

/** The texts of the consent banner in the shopper's language, and the categories that can be allowed. */
const BannerData = record('ConsentBanner', {
  title: text(''),
  text: text(''),
  acceptAll: text(''),
  refuseAll: text(''),
  choose: text(''),
  save: text(''),
  categories: listOf(Category)([]),
});
export type BannerData = RecordOf<typeof BannerData>;

export function readBannerData({ BannerData: data }: JsonMap): BannerData | undefined {
  const read = BannerData.read(data ?? {});
  // If the title or one of the two main buttons has no text, the banner isn't shown, because nobody could answer it.
  return [read.title, read.acceptAll, read.refuseAll].includes('') ? undefined : read;
}

export type CategoryAnswers = Readonly<Record<string, 0 | 1>>;

interface Props {
  readonly data: BannerData;
  readonly chosen: Readonly<Record<string, unknown>>;
  readonly onAnswer: (answers: CategoryAnswers) => void;
}

/**
 * Asks the shopper which uses of their data they allow. Both buttons look the same, so that refusing is as easy as
 * accepting.
 */
export function Banner({ data, chosen, onAnswer }: Props): ReactNode {
  const [isChoosing, setChoosing] = useState(false);
  const [allowed, setAllowed] = useState<ReadonlySet<string>>(
    () => new Set(data.categories.filter(({ id, alwaysOn }) => alwaysOn || chosen[id] === 1).map(({ id }) => id)),
  );
  const answer = (isAllowed: (id: string) => boolean) => {
    const answers = data.categories.map(({ id, alwaysOn }) => [id, alwaysOn || isAllowed(id) ? 1 : 0] as const);
    onAnswer(Object.fromEntries(answers));
  };
  const change = (id: string, isOn: boolean) =>
    setAllowed((before) => new Set(isOn ? [...before, id] : [...before].filter((other) => other !== id)));
  const canChoose = data.choose !== '' && data.save !== '';
  const wide = { size: 'large', shrinkWrapText: false } as const;
  return (
    <ConsentQuestion
      title={data.title}
      text={data.text}
      buttons={
        isChoosing ? (
          <Button {...wide} text={data.save} onTap={() => answer((id) => allowed.has(id))} />
        ) : (
          <>
            <Button {...wide} variant="secondary" text={data.refuseAll} onTap={() => answer(() => false)} />
            <Button {...wide} variant="secondary" text={data.acceptAll} onTap={() => answer(() => true)} />
          </>
        )
      }
    >
      {isChoosing
        ? data.categories.map(({ id, name, text, alwaysOn }) => (
            <SwitchRow key={id} label={name} text={text}>
              <Switch
                checked={allowed.has(id)}
                disabled={alwaysOn}
                onChange={(isOn) => change(id, isOn)}
                label={name}
              />
            </SwitchRow>
          ))
        : canChoose && (
            <div>
              <Button variant="secondary" size="small" text={data.choose} onTap={() => setChoosing(true)} />
            </div>
          )}
    </ConsentQuestion>
  );
}

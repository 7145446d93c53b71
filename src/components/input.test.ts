import { expect, test } from 'vitest';
import { RequestValues } from '../engine/actions/requestValues';
import { ContextDataStore } from '../engine/state/contextDataStore';
import { Edit, Timeline } from '../engine/state/timeline';
import { Input } from './input';

/** The same day can be chosen on a page and in its tray. */
function openPage() {
  const page = { inputValues: new RequestValues(), timeline: new Timeline(), states: new ContextDataStore() };
  const { timeline, inputValues } = page;
  const ask = () => timeline.startRoundTrip(false, []);
  const says = (day: string, source = ask()) => {
    const document = {};
    timeline.setDocumentSource(document, source);
    return { readGivenValue: () => day, toSentValues: (value: string) => ({ day: value }), document };
  };
  const control = (day: string) => {
    const input = new Input(page, says(day));
    /** A document comes that was asked for then. */
    const hear = (...said: Parameters<typeof says>) => {
      input.options = says(...said);
      input.current();
    };
    return { input, hear };
  };
  return {
    ...{ ask, control, timeline },
    /** The shop is told of it, and answers. */
    tell(edit: Edit | undefined) {
      const roundTrip = timeline.startRoundTrip(true, [], edit);
      roundTrip.markAnswered(false);
      timeline.noteAnswer(roundTrip);
    },
    day: () => inputValues.get('day'),
  };
}

test('a day that was chosen in a tray is sent until the page knows of it, and says another one', () => {
  const { control, ask, tell, day } = openPage();
  const [onPage, inTray] = [control('Monday'), control('Monday')];
  onPage.input.markMounted();
  onPage.input.set('Tuesday');
  tell(onPage.input.edit);
  const close = inTray.input.markMounted();
  inTray.input.set('Friday');
  close();
  const before = ask();
  tell(inTray.input.edit);
  onPage.hear('Tuesday', before);
  expect(day()).toBe('Friday');

  onPage.hear('Sunday');
  expect(day()).toBe('Sunday');
  // The tray has opened with a new control, which nobody has touched.
  control('Sunday').input.markMounted()();
  expect(day()).toBe('Sunday');
});

test('an order that was pressed in a tray goes out when the page comes to say what was chosen there', () => {
  const { control, timeline } = openPage();
  const [onPage, inTray] = [control('Monday'), control('Monday')];
  onPage.input.markMounted();
  inTray.input.markMounted();
  inTray.input.set('Friday');
  const pressedAt = new Edit().createdAt;
  onPage.hear('Friday');
  expect(timeline.hasChangedUnexpectedly(pressedAt)).toBe(false);
  onPage.hear('Sunday');
  expect(timeline.hasChangedUnexpectedly(pressedAt)).toBe(true);
});

test('an order is concerned by what could be read when it was pressed, and by nothing that is only looked for', () => {
  const { control, timeline } = openPage();
  const [onPage, inTray, filter] = [control('Monday'), control('Monday'), control('any day')];
  onPage.input.markMounted();
  inTray.input.markMounted()();
  filter.input.markMounted();
  const pressedAt = new Edit().createdAt;
  inTray.input.markMounted();
  inTray.hear('Friday');
  filter.input.set('Sunday');
  const { edit } = filter.input;
  timeline.startRoundTrip(false, [], edit);
  edit?.noteSearchResult(true);
  filter.hear('Saturday');
  expect(timeline.hasChangedUnexpectedly(pressedAt)).toBe(false);
  onPage.hear('Friday');
  expect(timeline.hasChangedUnexpectedly(pressedAt)).toBe(true);
});

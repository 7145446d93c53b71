import { expect, test } from 'vitest';
import { InputValues } from '../engine/actions/inputValues';
import { ContextDataStore } from '../engine/state/contextData';
import { Deed, Timeline } from '../engine/state/timeline';
import { Input } from './input';

/** The same day can be chosen on a page and in its tray. */
function openPage() {
  const page = { inputValues: new InputValues(), timeline: new Timeline(), states: new ContextDataStore() };
  const { timeline, inputValues } = page;
  const ask = () => timeline.ask(false, []);
  const says = (day: string, source = ask()) => {
    const document = {};
    timeline.bring(document, source);
    return { given: () => day, write: (value: string) => ({ day: value }), document };
  };
  const control = (day: string) => {
    const input = new Input(page, says(day));
    /** A document comes that was asked for then. */
    const hear = (...said: Parameters<typeof says>) => {
      input.terms = says(...said);
      input.current();
    };
    return { input, hear };
  };
  return {
    ...{ ask, control, timeline },
    /** The shop is told of it, and answers. */
    tell(deed: Deed | undefined) {
      const question = timeline.ask(true, [], deed);
      question.end(false);
      timeline.answer(question);
    },
    day: () => inputValues.get('day'),
  };
}

test('a day that was chosen in a tray is sent until the page knows of it, and says another one', () => {
  const { control, ask, tell, day } = openPage();
  const [onPage, inTray] = [control('Monday'), control('Monday')];
  onPage.input.show();
  onPage.input.set('Tuesday');
  tell(onPage.input.deed);
  const close = inTray.input.show();
  inTray.input.set('Friday');
  close();
  const before = ask();
  tell(inTray.input.deed);
  onPage.hear('Tuesday', before);
  expect(day()).toBe('Friday');

  onPage.hear('Sunday');
  expect(day()).toBe('Sunday');
  // The tray has opened with a new control, which nobody has touched.
  control('Sunday').input.show()();
  expect(day()).toBe('Sunday');
});

test('an order that was pressed in a tray goes out when the page comes to say what was chosen there', () => {
  const { control, timeline } = openPage();
  const [onPage, inTray] = [control('Monday'), control('Monday')];
  onPage.input.show();
  inTray.input.show();
  inTray.input.set('Friday');
  const pressedAt = new Deed().at;
  onPage.hear('Friday');
  expect(timeline.hasSurprised(pressedAt)).toBe(false);
  onPage.hear('Sunday');
  expect(timeline.hasSurprised(pressedAt)).toBe(true);
});

test('an order is concerned by what could be read when it was pressed, and by nothing that is only looked for', () => {
  const { control, timeline } = openPage();
  const [onPage, inTray, filter] = [control('Monday'), control('Monday'), control('any day')];
  onPage.input.show();
  inTray.input.show()();
  filter.input.show();
  const pressedAt = new Deed().at;
  inTray.input.show();
  inTray.hear('Friday');
  filter.input.set('Sunday');
  const { deed } = filter.input;
  timeline.ask(false, [], deed);
  deed?.endLook(true);
  filter.hear('Saturday');
  expect(timeline.hasSurprised(pressedAt)).toBe(false);
  onPage.hear('Friday');
  expect(timeline.hasSurprised(pressedAt)).toBe(true);
});

import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { ThemeScope } from '../../design/ThemeScope';
import { findTheme } from '../../design/theme';
import { Navigation } from '../navigation/navigation';
import { Messages } from './messages';
import { Notices } from './Notices';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a notice can be read for its time, also by those who come back from another app', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  const messages = new Messages({ navigation: new Navigation(), run() {} });
  const element = document.createElement('div');
  const root = createRoot(element);
  const view = <Notices messages={messages} />;
  flushSync(() => root.render(<ThemeScope theme={findTheme()}>{view}</ThemeScope>));
  const text = () => element.textContent;
  const pass = (seconds: number) => flushSync(() => void vi.advanceTimersByTime(1000 * seconds));
  const putInFront = (isInFront: boolean) => {
    isHidden.mockReturnValue(!isInFront);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  flushSync(() => messages.show({ message: 'Not ordered', waitForSeconds: 5 }));
  pass(4);
  putInFront(false);
  pass(60);
  putInFront(true);
  pass(4);
  expect(text()).toBe('Not ordered');
  pass(1);
  expect(text()).toBe('');
  root.unmount();
});

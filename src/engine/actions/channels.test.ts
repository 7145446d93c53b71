/*
 * Opens two pages, closes them in turn, and logs in one list which receiver gets each of four
 * actions, so that both the choice and the order are checked.
 */
import { expect, test } from 'vitest';
import { ContextDataStore } from '../state/contextData';
import { ActionChannels } from './channels';
import { ActionItem } from './response';

test("the app's own actions go to the page opened last that is still open, else to the root", () => {
  const went: string[] = [];
  const channels = new ActionChannels(new ContextDataStore(), ({ type, url }) => went.push(`root ${type} ${url}`));
  const dispatch = (action: string, type?: string, rootOnly?: boolean) =>
    channels.dispatch(ActionItem.read({ action, type }), rootOnly);

  const closeFirst = channels.open(({ url }) => went.push(`first ${url}`));
  const closeSecond = channels.open(({ url }) => went.push(`second ${url}`));
  dispatch('/a');
  // The second page is still open here; only `rootOnly` makes this go to the root.
  dispatch('/b', 'post', true);
  closeSecond();
  dispatch('/c');
  closeFirst();
  dispatch('/d', 'GET');
  expect(went).toEqual(['second /a', 'root post /b', 'first /c', 'root get /d']);
});

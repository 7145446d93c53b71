/*
 * Starts the app in a browser with prepared responses, and checks which form values are sent, and
 * when. Each test opens a page with a form and a send button after it, acts as the shopper, and
 * reads the recorded requests. Requests go out with a delay, so the tests poll for the expected
 * values first.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startApp } from './testing';

/**
 * `more` is spread last, so it can replace the default validator: with `validators: []`, the field
 * may stay empty.
 */
const field = (formId: string, more: object = {}) => ({
  type: 'inputText',
  key: formId,
  parameters: { label: formId, formId, validators: [{ required: `No ${formId}` }], ...more },
});
const post = (path: string) => ({ type: 'post', url: `${location.origin}/api${path}` });

async function openForm(children: readonly object[]) {
  const body = [
    { type: 'form', parameters: { children } },
    {
      type: 'button',
      key: 'send',
      parameters: { text: 'Send', onTap: { ...post('/cart'), parameters: { skeleton: 'spinner' } } },
    },
  ];
  const nothing = () => Response.json({});
  // Lets the test decide when the backend responds: requests to /cart stay open until it calls
  // `answer`.
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const home = () => Response.json({ render: [{ type: 'page', body }] });
  const app = await startApp('/', {
    '/home': home,
    '/cart': () => answered.then(nothing),
    '/product': nothing,
    '/delete': nothing,
  });
  // The tests use the input and the button without waiting, so both must be drawn before this
  // function returns.
  for (const drawn of ['input', '[data-testid="send"] button']) {
    await expect.poll(() => app.element.querySelector(drawn)).not.toBe(null);
  }
  const input = (key: string) => app.element.querySelector(`[data-testid="${key}"] input`) as HTMLInputElement;
  // Reads the latest request to the path. The clone keeps the recorded body unread, so that a poll
  // can read it repeatedly. Without such a request the result is an empty object, and the poll
  // goes on.
  const sent = async (path: string) => {
    const found = app.requests.findLast(({ url }) => url.endsWith(path));
    return Object.fromEntries(new URLSearchParams(await found?.clone().text()));
  };
  return { ...app, input, sent, answer };
}

test('sending a form shows all errors and moves the focus to the first; the corrected texts are sent', async () => {
  const { element, input, sent, answer, close } = await openForm([
    field('name'),
    field('street'),
    field('door', { validators: [] }),
  ]);
  const send = element.querySelector('[data-testid="send"] button') as HTMLElement;
  const faults = () => [...element.querySelectorAll('[aria-invalid]')].map((shown) => (shown as HTMLInputElement).name);

  await userEvent.type(input('name'), 'Zoe');
  await userEvent.click(send);
  await expect.poll(faults).toEqual(['street']);
  expect(document.activeElement).toBe(input('street'));
  expect(input('street')).toHaveAccessibleDescription('No street');
  // The form is sent although a field is missing, and the response is late. The shopper can already correct the field.
  await expect.poll(() => sent('/cart')).toMatchObject({ name: 'Zoe' });
  expect(document.activeElement).toBe(input('street'));

  // Types into whatever has the focus, so the text reaches the street only if the focus is still
  // there.
  await userEvent.keyboard('Main Street 5');
  expect(faults()).toEqual([]);
  answer();
  // The button moves up when the error disappears, so the first click may miss it.
  const sendAgain = async () => {
    await userEvent.click(send);
    return sent('/cart');
  };
  // An attempt may still read the first request, whose street is empty, so only a newer one can
  // match. The long interval gives each click time to take effect.
  await expect.poll(sendAgain, { interval: 1000 }).toMatchObject({ name: 'Zoe', street: 'Main Street 5', door: '' });
  await close();
});

test('a request of a single field doesn’t validate the others, and sending the form saves it once', async () => {
  const code = field('code', { onChanged: post('/product'), onValid: post('/delete'), onSaved: post('/delete') });
  const radios = [{ value: 'cash', label: 'Cash', selectedValue: '' }];
  const payment = { type: 'radioGroup', parameters: { formId: 'payment', radios, onChanged: post('/product') } };
  const { element, input, sent, requests, close } = await openForm([field('name'), code, payment]);
  await userEvent.type(input('code'), '1');
  await expect.poll(() => sent('/product')).toMatchObject({ code: '1' });
  expect(document.activeElement).toBe(input('code'));
  await userEvent.click(element.querySelector('[type=radio]') as HTMLElement);
  await expect.poll(() => sent('/product')).toMatchObject({ payment: 'cash' });
  // The name is required and still empty, so validating the whole form would have marked it.
  expect(element.querySelector('[aria-invalid]')).toBe(null);
  await userEvent.type(input('name'), 'Zoe');
  // Typing the code has already sent requests, so only later ones count. `onValid` and `onSaved`
  // both post to /delete, but just one such request may precede /cart.
  const before = requests.length;
  await userEvent.click(element.querySelector('[data-testid="send"] button') as HTMLElement);
  await expect.poll(() => sent('/cart')).toMatchObject({ name: 'Zoe', code: '1' });
  const paths = requests.slice(before).map(({ url }) => url.replace(/.*\//, '/'));
  expect(paths).toEqual(['/delete', '/cart']);
  await close();
});

test('a part of the page that loads by itself sends the form’s values, but doesn’t trigger the form’s events', async () => {
  const total = { type: 'text', parameters: { text: 'Total' } };
  // All three events post to /delete, so a single path shows whether one of them ran.
  const hear = Object.fromEntries(['onSaved', 'onSubmitted', 'onValid'].map((event) => [event, post('/delete')]));
  const radios = [{ value: 'cash', label: 'Cash', selectedValue: '' }];
  const { element, sent, requests, close } = await openForm([
    { type: 'search', parameters: { formId: 'code', text: 'A1', ...hear } },
    { type: 'radioGroup', parameters: { formId: 'payment', groupValue: 'cash', radios, ...hear } },
    field('name', { initialValue: 'Zoe', ...hear }),
    {
      type: 'contentFragment',
      parameters: { event: post('/product'), skeleton: total, child: total, visibilityThreshold: 0 },
    },
  ]);
  await expect.poll(() => sent('/product')).toMatchObject({ code: 'A1', payment: 'cash', name: 'Zoe' });
  await userEvent.click(element.querySelector('[data-testid="send"] button') as HTMLElement);
  await expect.poll(() => sent('/cart')).toMatchObject({ name: 'Zoe' });
  const paths = requests.map(({ url }) => url.replace(/.*\/api/, ''));
  // A missing path has the index -1, so this also fails if sending the form triggers no event.
  expect(paths.indexOf('/delete')).toBeGreaterThan(paths.indexOf('/product'));
  await close();
});

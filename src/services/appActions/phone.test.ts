/*
 * Runs the phone actions against a mocked device and checks the address that is opened, the
 * message that is shown and the outcome.
 */
import { expect, test } from 'vitest';
import { testApp } from '../testing';

const mail = { email: 'help@shop.example' };

// An empty body is left out. In "5%20% off" the escaped space stays "%20", while the lone percent
// sign becomes "%25". "@" is restored only in the recipient, where "?" and "=" stay escaped, so a
// recipient can't add a field such as bcc.
test.each<[parameters: Record<string, string>, address: string]>([
  [mail, 'mailto:help@shop.example'],
  [{ ...mail, subject: 'Two words', body: '' }, 'mailto:help@shop.example?subject=Two%20words'],
  [{ ...mail, body: 'a&bcc=x@y.z 5%20% off' }, 'mailto:help@shop.example?body=a%26bcc%3Dx%40y.z%205%20%25%20off'],
  [{ email: 'a@b.c?bcc=x@y.z' }, 'mailto:a@b.c%3Fbcc%3Dx@y.z'],
])('opens an email with %j as %s', async (parameters, address) => {
  const { run, device } = await testApp();
  await run('action:send_email', parameters);
  expect(device.openExternally).toHaveBeenCalledExactlyOnceWith(address);
});

const party = {
  title: 'Party',
  start: '2027-01-04T18:00',
  end: '2027-01-04T20:00',
  successMessage: 'Saved',
  failMessage: 'Sorry',
};

test.each<[what: string, parameters: Record<string, string>, permitted: boolean, failure: boolean, said: string]>([
  ['an event with a title, a start and an end', party, true, false, 'Saved'],
  ['an event without permission', party, false, false, 'Sorry'],
  ['an event that the phone refuses', party, true, true, 'Sorry'],
  ['an event without an end', { ...party, end: undefined as unknown as string }, true, false, 'Sorry'],
])('shows the right message for %s', async (_, { end, ...parameters }, permitted, failure, said) => {
  const { run, device, messages } = await testApp();
  // The action calls `loadPhone` again and must get this same object, or the answers set below
  // have no effect.
  const phone = await device.loadPhone();
  phone.hasPermission.mockResolvedValue(permitted);
  phone.requestPermission.mockResolvedValue(permitted);
  if (failure) {
    phone.downloadCalendarFile.mockImplementation(() => {
      // The error is thrown inside the async `addEvent`, so it becomes a rejection that the action
      // catches before it picks the message.
      throw new Error('No calendar');
    });
  }
  // A missing end is left out entirely instead of being passed as undefined.
  const result = await run('action:add_to_calendar', end === undefined ? parameters : { ...parameters, end });
  expect(messages.current()?.message).toBe(said);
  expect(result.outcome).toBe(said === 'Sorry' ? 'refused' : 'done');
});

test('asks for all permissions, and then explains a refusal', async () => {
  const { run, device, messages } = await testApp();
  const { hasPermission, requestPermission } = await device.loadPhone();
  hasPermission.mockResolvedValue(false);
  // Only the first request, for the camera, is set to be refused. The location must still be asked
  // for, and one refusal is enough to fail the action.
  requestPermission.mockResolvedValueOnce(false);
  const texts = { permissionDeniedMessage: 'We need it', permissionDeniedActionLabel: 'Settings' };
  const result = await run('action:request_permission', { permissionList: 'camera,location', ...texts });
  expect(result.outcome).toBe('refused');
  expect(requestPermission.mock.calls).toEqual([['camera'], ['location']]);
  // The label in `permissionDeniedActionLabel` adds no button.
  expect(messages.current()).toMatchObject({ status: 'error', message: 'We need it', buttons: [] });
});

import { expect, test } from 'vitest';
import { testApp } from '../testing';

const mail = { email: 'help@shop.example' };

test.each<[parameters: Record<string, string>, address: string]>([
  [mail, 'mailto:help@shop.example'],
  [{ ...mail, subject: 'Two words', body: '' }, 'mailto:help@shop.example?subject=Two%20words'],
  [{ ...mail, body: 'a&bcc=x@y.z 5%20% off' }, 'mailto:help@shop.example?body=a%26bcc%3Dx%40y.z%205%20%25%20off'],
  [{ email: 'a@b.c?bcc=x@y.z' }, 'mailto:a@b.c%3Fbcc%3Dx@y.z'],
])('a mail with %j goes to %s', async (parameters, address) => {
  const { run, device } = await testApp();
  await run('action:send_email', parameters);
  expect(device.openOutside).toHaveBeenCalledExactlyOnceWith(address);
});

const party = {
  title: 'Party',
  start: '2027-01-04T18:00',
  end: '2027-01-04T20:00',
  successMessage: 'Saved',
  failMessage: 'Sorry',
};

test.each<[case_: string, parameters: Record<string, string>, permitted: boolean, failure: boolean, said: string]>([
  ['a whole event', party, true, false, 'Saved'],
  ['one that may not be written', party, false, false, 'Sorry'],
  ['one that the phone refuses', party, true, true, 'Sorry'],
  ['one without an end', { ...party, end: undefined as unknown as string }, true, false, 'Sorry'],
])('the calendar answers for %s', async (_, { end, ...parameters }, permitted, failure, said) => {
  const { run, device, messages } = await testApp();
  const phone = await device.phone();
  phone.isPermitted.mockResolvedValue(permitted);
  phone.askForPermission.mockResolvedValue(permitted);
  if (failure) {
    phone.addToCalendar.mockImplementation(() => {
      throw new Error('No calendar');
    });
  }
  const result = await run('action:add_to_calendar', end === undefined ? parameters : { ...parameters, end });
  expect(messages.current()?.message).toBe(said);
  expect(result.failed).toBe(said === 'Sorry');
});

test('every permission is asked for, and a refusal is explained once all have answered', async () => {
  const { run, device, messages } = await testApp();
  const { isPermitted, askForPermission } = await device.phone();
  isPermitted.mockResolvedValue(false);
  askForPermission.mockResolvedValueOnce(false);
  const texts = { permissionDeniedMessage: 'We need it', permissionDeniedActionLabel: 'Settings' };
  const result = await run('action:request_permission', { permissionList: 'camera,location', ...texts });
  expect(result.failed).toBe(true);
  expect(askForPermission.mock.calls).toEqual([['camera'], ['location']]);
  expect(messages.current()).toMatchObject({ status: 'error', message: 'We need it', buttons: [] });
});

const invoice = { downloadUrl: 'https://shop.example/7.pdf', fileName: 'invoice.pdf', errorMessage: 'No invoice' };

test('a file that two taps want arrives once, and is opened for whoever wants to see it', async () => {
  const { run, device, network } = await testApp();
  const { files } = await device.phone();
  await Promise.all([run('action:download_file', invoice), run('action:download_file', { ...invoice, open: 'true' })]);
  expect(network.download).toHaveBeenCalledOnce();
  expect(files.save.mock.calls.map(([name]) => name)).toEqual(['invoice.pdf']);
  expect(files.open).toHaveBeenCalledExactlyOnceWith('invoice.pdf');
  files.has.mockResolvedValue(true);
  await run('action:download_file', invoice);
  expect(network.download).toHaveBeenCalledOnce();
});

test('a download that breaks says so, with a way to call for help', async () => {
  const { run, device, messages, runOnPage } = await testApp();
  (await device.phone()).files.save.mockRejectedValue(new DOMException('', 'QuotaExceededError'));
  const help = { callActionLabel: 'Call us', callActionPhone: '555 0100' };
  expect((await run('action:download_file', { ...invoice, ...help })).failed).toBe(true);
  expect(messages.current()?.message).toBe('No invoice');
  messages.current()?.buttons[0]?.press();
  expect(runOnPage.mock.calls[0]?.[0]).toMatchObject({
    action: 'action:launch_url',
    parameters: { url: 'tel:555 0100' },
  });
});

test('a picture goes to the backend with the page’s own parameters, and nothing goes without one', async () => {
  const { run, device, asked } = await testApp();
  const { pickPicture } = await device.phone();
  const wish = {
    source: 'camera',
    uploadUrl: 'https://shop.example/upload',
    maxWidth: '800',
    qualityPercentual: 'abc',
  };
  expect((await run('action:get_image_and_upload', { ...wish, order: '7' })).failed).toBe(true);
  expect(asked()).toEqual([]);
  const file = new File(['x'], 'bottle.jpg', { type: 'image/jpeg' });
  pickPicture.mockResolvedValue(file);
  await run('action:get_image_and_upload', { ...wish, order: '7' });
  expect(pickPicture).toHaveBeenLastCalledWith({ fromCamera: true, maxWidth: 800 });
  expect(asked()).toMatchObject([
    { url: 'https://shop.example/upload', method: 'post', parameters: { order: '7' }, file },
  ]);
});

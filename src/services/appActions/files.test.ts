/*
 * Tests the file actions against a simulated phone and network: downloads that are shared or
 * already stored, the message after a failure, and uploads with and without a picture.
 */
import { expect, test } from 'vitest';
import { testApp } from '../testing';

const invoice = { downloadUrl: 'https://shop.example/7.pdf', fileName: 'invoice.pdf', errorMessage: 'No invoice' };

test('downloads a file once for two taps, and opens it if an action asks for that', async () => {
  const { run, device, network } = await testApp();
  const { files } = await device.loadPhone();
  // Both actions start before either has finished, so the second must join the running download.
  // Only the second asks to open the file.
  await Promise.all([run('action:download_file', invoice), run('action:download_file', { ...invoice, open: 'true' })]);
  expect(network.download).toHaveBeenCalledOnce();
  expect(files.saveOrThrowIfInvalid.mock.calls.map(([name, , type]) => [name, type])).toEqual([
    ['invoice.pdf', 'application/pdf'],
  ]);
  expect(files.openStoredFileOrSaveToDownloads).toHaveBeenCalledExactlyOnceWith('invoice.pdf');
  // From here on the phone reports the file as stored, so the count of downloads must stay at one.
  files.hasFile.mockResolvedValue(true);
  await run('action:download_file', invoice);
  expect(network.download).toHaveBeenCalledOnce();
});

test('shows an error message with a phone number when a download fails', async () => {
  const { run, device, messages, runOnPage } = await testApp();
  // Saving fails here, not the request, so the message must also cover errors that come after the
  // server's response.
  (await device.loadPhone()).files.saveOrThrowIfInvalid.mockRejectedValue(new DOMException('', 'QuotaExceededError'));
  const help = { callActionLabel: 'Call us', callActionPhone: '555 0100' };
  expect((await run('action:download_file', { ...invoice, ...help })).outcome).toBe('refused');
  expect(messages.current()?.message).toBe('No invoice');
  messages.current()?.buttons[0]?.press();
  expect(runOnPage.mock.calls[0]?.[0]).toMatchObject({
    action: 'action:launch_url',
    parameters: { url: 'tel:555 0100' },
  });
});

test('uploads a picture with the other parameters, and sends nothing if none was chosen', async () => {
  const { run, device, backendRequests } = await testApp();
  const { pickPicture } = await device.loadPhone();
  const wish = {
    source: 'camera',
    uploadUrl: 'https://shop.example/upload',
    maxWidth: '800',
    qualityPercentual: 'abc',
  };
  // No picture has been set up yet, which stands for a shopper who chooses none.
  expect((await run('action:get_image_and_upload', { ...wish, order: '7' })).outcome).toBe('refused');
  expect(backendRequests()).toEqual([]);
  const file = new File(['x'], 'bottle.jpg', { type: 'image/jpeg' });
  pickPicture.mockResolvedValue(file);
  await run('action:get_image_and_upload', { ...wish, order: '7' });
  // The text "800" arrives as a number, while "abc" is no number and leaves the quality undefined,
  // which this comparison treats like a missing key.
  expect(pickPicture).toHaveBeenLastCalledWith({ fromCamera: true, maxWidth: 800 });
  expect(backendRequests()).toMatchObject([
    { url: 'https://shop.example/upload', method: 'post', parameters: { order: '7' }, file },
  ]);
});

/*
 * Exercises stored downloads, calendar files, push subscriptions and the progress bar in a
 * browser. The file tests write to the browser's real private storage and share one folder, so
 * several of them empty it through the sign-out function before they check what is left. Windows,
 * link clicks and the service worker registration are replaced by spies, which the tests restore
 * at their end.
 */
import { expect, test, vi } from 'vitest';
import { createCalendarFile } from './calendar';
import { localFiles } from './localFiles';
import { push } from './push';
import { withProgressBarOnPage } from './withProgressBar';

const content = (text: string) => new Blob([text]).stream() as ReadableStream<Uint8Array<ArrayBuffer>>;

test('a file is saved completely or not at all, and its name can’t lead to another folder', async () => {
  // This stream fails before it ends, so `pipeTo` rejects and the entry that was created for the
  // download is removed again.
  const broken = new ReadableStream<Uint8Array<ArrayBuffer>>({
    pull(sink) {
      sink.enqueue(new TextEncoder().encode('half'));
      sink.error(new Error('The network is gone.'));
    },
  });
  await expect(localFiles.saveOrThrowIfInvalid('invoice.pdf', broken)).rejects.toThrow();
  expect(await localFiles.hasFile('invoice.pdf')).toBe(false);
  await localFiles.saveOrThrowIfInvalid('invoice.pdf', content('whole'));
  expect(await localFiles.hasFile('invoice.pdf')).toBe(true);
  await expect(localFiles.saveOrThrowIfInvalid('empty.pdf', content(''))).rejects.toThrow();
  // Each name breaks one rule of the name check: a parent folder, either kind of slash, an empty
  // name or a control character.
  for (const name of ['../invoice.pdf', 'a/b.pdf', 'a\\b.pdf', '..', '', 'a\n.pdf']) {
    await expect(localFiles.saveOrThrowIfInvalid(name, content('whole')), name).rejects.toThrow();
  }
  await localFiles.abortDownloadsAndDeleteAll();
  // The second call finds an empty folder and must succeed as well.
  await localFiles.abortDownloadsAndDeleteAll();
  expect(await localFiles.hasFile('invoice.pdf')).toBe(false);
});

// The second column lists accepted types, the third refused ones. "Application/X-PDF; v=1" loses
// its parameter and case, and then matches because one of its parts equals the extension "pdf".
// "receipt" has no extension to compare with, so only HTML and JSON are refused for it.
test.each([
  ['invoice.pdf', ['application/pdf', 'Application/X-PDF; v=1', 'binary/octet-stream', ''], ['image/png']],
  ['photo.jpg', ['image/jpeg', 'image/jpg', 'application/force-download'], ['image/png']],
  ['delivery.ics', ['text/calendar'], []],
  ['receipt', ['application/pdf'], []],
])('%s can have the content types %j, but not those of JSON errors or HTML pages', async (name, types, others) => {
  for (const type of types) {
    await localFiles.saveOrThrowIfInvalid(name, content('whole'), type);
    // Removes the stored file, so that the final check can only find something that a refused type
    // left behind.
    await localFiles.abortDownloadsAndDeleteAll();
  }
  for (const type of ['application/json', 'text/html; charset=utf-8', ...others]) {
    await expect(localFiles.saveOrThrowIfInvalid(name, content('{"responseCode": 404}'), type), type).rejects.toThrow();
  }
  expect(await localFiles.hasFile(name)).toBe(false);
});

test('files of earlier versions of the app are deleted', async () => {
  const root = await navigator.storage.getDirectory();
  const before = await root.getDirectoryHandle('documents', { create: true });
  const writing = await (await before.getFileHandle('invoice.pdf', { create: true })).createWritable();
  await writing.write('{"responseCode": 404}');
  // An open writer would lock the file, and `openFolder` ignores a failed removal, so the old
  // folder would survive.
  await writing.close();
  // This lookup itself deletes the old folder, because every access goes through `openFolder`.
  expect(await localFiles.hasFile('invoice.pdf')).toBe(false);
  await expect(root.getDirectoryHandle('documents')).rejects.toThrow();
});

test('signing out deletes all files, also those that are still being downloaded', async () => {
  // The test holds the writing end, so the download stays unfinished until the sign-out.
  const { readable, writable } = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>();
  await localFiles.saveOrThrowIfInvalid('invoice.pdf', content('whole'));
  // The expectation is attached before the abort, so that the rejection is already handled when it
  // occurs.
  const broken = expect(localFiles.saveOrThrowIfInvalid('slow.pdf', readable)).rejects.toThrow();
  const writer = writable.getWriter();
  // This write only completes once the download reads from the stream, so the sign-out below hits
  // a running download.
  await writer.write(new TextEncoder().encode('half'));
  // Must be fetched before the sign-out, which replaces the controller. It stands for a download
  // that was requested earlier but is saved too late.
  const earlier = localFiles.getSignOutSignal();
  await localFiles.abortDownloadsAndDeleteAll();
  writer.close().catch(() => {});
  await broken;
  await expect(localFiles.saveOrThrowIfInvalid('late.pdf', content('whole'), '', earlier)).rejects.toThrow();
  for (const name of ['invoice.pdf', 'slow.pdf', 'late.pdf']) expect(await localFiles.hasFile(name), name).toBe(false);
});

test('a downloaded web page is never opened with the app’s origin', async () => {
  // A returned window counts as opened. With null, the file would go to the downloads instead.
  const opened = vi.spyOn(window, 'open').mockReturnValue(window);
  const viewer = vi.spyOn(navigator, 'pdfViewerEnabled', 'get').mockReturnValue(true);
  const handedOver: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    handedOver.push(this.download);
  });
  // The content is the same script each time, since the browser derives a stored file's type from
  // its name. Only the PDF and the photo have a type on the safe list, hence two opened windows.
  for (const name of ['trick.html', 'trick.svg', 'trick', 'invoice.pdf', 'photo.JPG']) {
    await localFiles.saveOrThrowIfInvalid(name, content('<script>alert(1)</script>'));
    await localFiles.openStoredFileOrSaveToDownloads(name);
  }
  expect(handedOver).toEqual(['trick.html', 'trick.svg', 'trick']);
  expect(opened).toHaveBeenCalledTimes(2);
  viewer.mockReturnValue(false);
  await localFiles.openStoredFileOrSaveToDownloads('invoice.pdf');
  expect(handedOver.at(-1)).toBe('invoice.pdf');
  vi.restoreAllMocks();
});

const event = { title: 'Delivery; 7, Mill Lane', start: '2027-01-04T18:00', end: '2027-01-04T18:30', allDay: false };

// An all-day event ends on the day after its last one, so January 31 becomes 20270201. In the last
// row "SUMMARY:" takes 8 bytes and each "ä" 2, so 33 of them make 74 bytes and one more would
// exceed 75. The other 27 follow after a space.
test.each([
  [event, ['DTSTART:20270104T180000', 'DTEND:20270104T183000', 'SUMMARY:Delivery\\; 7\\, Mill Lane']],
  [{ ...event, start: '2027-01-04T18:00+02:00', end: '2027-01-04 17:00Z' }, ['DTSTART:20270104T160000Z']],
  [{ ...event, allDay: true, end: '2027-01-31' }, ['DTSTART;VALUE=DATE:20270104', 'DTEND;VALUE=DATE:20270201']],
  [{ ...event, description: 'Ring\nthe bell' }, ['DESCRIPTION:Ring\\nthe bell']],
  [{ ...event, title: 'ä'.repeat(60) }, [`SUMMARY:${'ä'.repeat(33)}`, ` ${'ä'.repeat(27)}`]],
])('creates a calendar file for the event %j', (given, lines) => {
  expect(createCalendarFile(given, new Date()).split('\r\n')).toEqual(expect.arrayContaining(lines));
});

// The cases are text that is no date, an end before the start, a month that doesn't exist, and a
// day that Chrome would move into March.
test.each([{ start: 'tomorrow' }, { end: '2027-01-03' }, { start: '2027-13-04' }, { end: '2027-02-31' }])(
  'refuses an event with %j',
  (wrong) => {
    expect(() => createCalendarFile({ ...event, ...wrong }, new Date())).toThrow();
  },
);

test('subscribes to push messages with the shop’s latest key, if the browser supports them', async () => {
  // The key of the fake browser's current subscription, or undefined if there is none.
  let key: string | undefined = 'old';
  // The name of the error with which `subscribe` fails, or "silence" for a promise that never
  // settles.
  let refusal: string | undefined;
  const unsubscribe = async () => {
    key = undefined;
    return true;
  };
  const pushManager = {
    async subscribe({ applicationServerKey: wanted }: { applicationServerKey: string }) {
      // Like a browser, the fake rejects a new key while a subscription with another key exists.
      // The old one has to be removed first.
      if (key && key !== wanted) throw new DOMException('', 'InvalidStateError');
      if (refusal === 'silence') return new Promise(() => {});
      if (refusal) throw new DOMException('', refusal);
      key = wanted;
      return { endpoint: `for ${wanted}` };
    },
    getSubscription: async () => key && { unsubscribe },
  };
  const worker = { active: {}, pushManager } as unknown as ServiceWorkerRegistration;
  const registration = vi.spyOn(navigator.serviceWorker, 'getRegistration').mockResolvedValue(worker);
  expect(await push.subscribeToPush('new')).toBe('{"endpoint":"for new"}');
  refusal = 'NotAllowedError';
  await expect(push.subscribeToPush('new')).rejects.toThrow();
  // A subscription that works is kept.
  expect([await push.unsubscribeFromPush(), await push.unsubscribeFromPush()]).toEqual([true, false]);
  // Unlike the user's refusal above, this error leads to undefined instead of a rejection.
  refusal = 'AbortError';
  expect(await push.subscribeToPush('new')).toBeUndefined();
  refusal = 'silence';
  // Fake timers must be on before the call, so that the wait of 20 seconds passes at once.
  vi.useFakeTimers();
  const answer = push.subscribeToPush('new');
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await answer).toBeUndefined();
  vi.useRealTimers();
  registration.mockResolvedValue(undefined);
  expect(await push.isPushAvailable()).toBe(false);
  vi.restoreAllMocks();
});

test('a progress bar in the colour of the page shows from the start how much has been downloaded', async () => {
  // Looks the bar up anew each time, because it is only on the page while the callback runs.
  const line = () => document.querySelector('progress');
  const page = document.body.appendChild(document.createElement('div'));
  page.dataset.state = 'shown';
  page.style.setProperty('--qx-custom-surface-primary', '#b3261e');
  await withProgressBarOnPage(async (watch) => {
    // A position of -1 means that the bar has no value yet.
    expect(line()?.position).toBe(-1);
    expect(getComputedStyle(line() as Element).color).toBe('rgb(179, 38, 30)');
    // "half" has 4 bytes of the expected 8, which gives the value 0.5.
    await watch(content('half'), 8).getReader().read();
    expect(line()?.value).toBe(0.5);
  });
  expect(line()).toBeNull();
  page.remove();
});

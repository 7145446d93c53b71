/*
 * Runs the queue with real `img` elements and a real `IntersectionObserver`, but replaces `src` so
 * that nothing is downloaded. `pictures` records which images were started, and the tests end each
 * load themselves.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { PictureQueue } from './pictureQueue';

afterEach(() => document.body.replaceChildren());

/** Adds images of 100 px height to a scrolling page. They finish loading when the test says so. */
function pictures(queue: PictureQueue, count: number) {
  const page = document.createElement('main');
  page.style.cssText = 'height: 800px; overflow: auto';
  const frame = document.createElement('div');
  frame.style.overflow = 'clip';
  frame.append(page);
  document.body.append(frame);
  const started: string[] = [];
  const measured = new Set<number>();
  const made = Array.from({ length: count }, (_, index) => {
    const picture = document.createElement('img');
    picture.style.cssText = 'display: block; width: 50px; height: 100px';
    // `complete` is false so that the queue waits for an event instead of taking the image as
    // cached. Reading `offsetWidth` notes the image as measured and still gives 50.
    Object.defineProperties(picture, {
      src: { set: (address: string) => started.push(address) },
      complete: { value: false },
      offsetWidth: { get: () => measured.add(index) && 50 },
    });
    page.append(picture);
    const leave = queue.queueWhenNearScreen(picture, () => String(index + 1));
    return {
      come: () => picture.dispatchEvent(new Event('load')),
      fail: () => picture.dispatchEvent(new Event('error')),
      remove: () => {
        picture.remove();
        leave();
      },
    };
  });
  return { started, measured, made: made as [(typeof made)[0], ...typeof made] };
}

test('loads the next image when one has loaded, failed or been removed', async () => {
  const finished = vi.fn();
  const queue = new PictureQueue(2, finished);
  const { started, made } = pictures(queue, 6);
  await expect.poll(() => started).toEqual(['1', '2']);
  made[0].come();
  await expect.poll(() => started).toEqual(['1', '2', '3']);
  made[1]?.fail();
  await expect.poll(() => started).toEqual(['1', '2', '3', '4']);
  // Image 5 is only waiting, so removing it frees no place. Removing image 3, which is loading,
  // does, and 6 is next because 5 has gone.
  made[4]?.remove();
  made[2]?.remove();
  await expect.poll(() => started).toEqual(['1', '2', '3', '4', '6']);
  made[3]?.come();
  expect(finished).not.toHaveBeenCalled();
  // Images 4 and 6 each queue another `loadNext`. The first run finds nothing left and calls
  // `finished`; the second doesn't repeat the call.
  made[5]?.come();
  await expect.poll(() => finished.mock.calls.length).toBe(1);
});

test('loads the next image after ten seconds when one doesn’t finish', async () => {
  // Only timeouts are faked, before the queue sets its timer. The observer keeps working in real
  // time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { started } = pictures(new PictureQueue(1), 2);
  await expect.poll(() => started).toEqual(['1']);
  vi.advanceTimersByTime(10_000);
  await expect.poll(() => started).toEqual(['1', '2']);
  vi.useRealTimers();
});

test('loads all images near the screen at once if there is no limit, and doesn’t measure the others', async () => {
  const { started, measured } = pictures(new PictureQueue(0), 100);
  await expect.poll(() => started.length).toBeGreaterThan(10);
  // The page shows 800 px and loads 1200 px ahead, which makes about 20 images of 100 px.
  expect(started.length).toBeLessThan(30);
  expect(measured.size).toBe(started.length);
});

test('finishes at once on a page without images', () => {
  const finished = vi.fn();
  new PictureQueue(5, finished).notifyFinishedIfNoPictures();
  expect(finished).toHaveBeenCalledOnce();
});

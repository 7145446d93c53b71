/*
 * Drives a drawn video player in a real browser and checks its buttons, cover image, pausing and
 * error reports. Each test draws one node with the key "film" through drawVideo, which stores it
 * in a shared variable so that the hook can remove it after the test. Media events arrive
 * asynchronously, so results that depend on them are polled.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type Drawn, drawNodes } from '../testing';

let drawn: Drawn;
afterEach(() => drawn.remove());

const videoParameters = { video: '/api/pictures/orange_juice.webm', cover: '/api/pictures/orange_juice.webp' };
const onTapExpand = { type: 'navigation', url: '/film' };

/**
 * The cover is looked up on each call, because the player removes and adds that image while the
 * video element stays.
 */
function drawVideo(parameters: object) {
  drawn = drawNodes([{ type: 'videoPlayer', key: 'film', parameters }]);
  const video = drawn.element.querySelector('video') as HTMLVideoElement;
  const cover = () => drawn.element.querySelector('img');
  /** The test ids of the visible buttons. */
  const controls = () =>
    [...drawn.element.querySelectorAll('button')]
      .filter((button) => button.checkVisibility({ visibilityProperty: true }))
      .map((button) => button.dataset.testid);
  return { video, cover, controls };
}

test('a tap plays or pauses the video, and the cover is shown before the start and after the end', async () => {
  const { video, cover, controls } = drawVideo({
    ...videoParameters,
    showCloseButton: true,
    showExpandButton: true,
    onTapExpand,
  });
  expect(cover()).not.toBeNull();
  expect(controls()).toEqual(['film_play', 'film_expand', 'film_back']);

  // If the second click reached the button, it would pause the video again, and the wait for
  // "film_pause" below could fail.
  await userEvent.dblClick(drawn.find('film_play'));
  await expect.poll(() => video.currentTime).toBeGreaterThan(0);
  await expect.poll(controls).toEqual(['film_pause', 'film_back']);
  await expect.poll(cover).toBeNull();

  await userEvent.click(drawn.find('film_pause'));
  await expect.poll(() => video.paused).toBe(true);
  // Pausing doesn't bring the cover back; only the end of the video does.
  expect(cover()).toBeNull();
  await expect.poll(controls).toContain('film_expand');
  await userEvent.click(drawn.find('film_expand'));
  expect(drawn.runs.map(({ action }) => action.url)).toEqual(['/film']);

  // Jumps close to the end, so that the ended event, which restores the cover, comes after about
  // 0.1 seconds of playing.
  video.currentTime = video.duration - 0.1;
  await userEvent.click(drawn.find('film_play'));
  await expect.poll(cover).not.toBeNull();
});

test('a video pauses when it is no longer visible', async () => {
  const { video } = drawVideo(videoParameters);
  await userEvent.click(drawn.find('film_play'));
  // The player watches its visibility only while it is playing or waiting, so the video must have
  // started before it is hidden.
  await expect.poll(() => video.paused).toBe(false);
  // A page below another one is hidden in the same way.
  drawn.element.style.contentVisibility = 'hidden';
  await expect.poll(() => video.paused).toBe(true);
});

test.each(['/api/pictures/missing.webm', 'javascript:alert(1)', 'base64;AAAA'])(
  'a video that can not be played offers another try, and is reported once: %s',
  async (video) => {
    const { controls } = drawVideo({ ...videoParameters, video, showCloseButton: true });
    await expect.poll(() => drawn.element.textContent).toBe('Try again');
    // The tap loads the video again, which fails a second time. The list of reports below must
    // still have one entry.
    await userEvent.click(drawn.find('film_play'));
    await expect.poll(controls).toEqual(['film_play', 'film_back']);
    await expect.poll(() => drawn.element.textContent).toBe('Try again');
    const reports = drawn.problems.map(({ key, error }) => [key, String(error)]);
    expect(reports).toEqual([['film', expect.stringContaining("can't be played")]]);
  },
);

test('reports no error while the state of the page has no URL for the video yet', () => {
  // Without a URL the video element gets no source, so it loads nothing and fires no error event.
  drawVideo({ video: { value: '', reactivePath: 'film' } });
  expect(drawn.problems).toEqual([]);
});

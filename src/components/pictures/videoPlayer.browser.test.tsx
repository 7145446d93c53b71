import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type Drawn, drawNodes } from '../testing';

let drawn: Drawn;
afterEach(() => drawn.remove());

const film = { video: '/api/pictures/orange_juice.webm', cover: '/api/pictures/orange_juice.webp' };
const onTapExpand = { type: 'navigation', url: '/film' };

function draw(parameters: object) {
  drawn = drawNodes([{ type: 'videoPlayer', key: 'film', parameters }]);
  const video = drawn.element.querySelector('video') as HTMLVideoElement;
  const cover = () => drawn.element.querySelector('img');
  /** What a finger can reach. */
  const controls = () =>
    [...drawn.element.querySelectorAll('button')]
      .filter((button) => button.checkVisibility({ visibilityProperty: true }))
      .map((button) => button.dataset.testid);
  return { video, cover, controls };
}

test('a tap starts the film and the next one stops it; the cover hides it before and when it is over', async () => {
  const { video, cover, controls } = draw({ ...film, showCloseButton: true, showExpandButton: true, onTapExpand });
  expect(cover()).not.toBeNull();
  expect(controls()).toEqual(['film_play', 'film_expand', 'film_back']);

  await userEvent.dblClick(drawn.find('film_play'));
  await expect.poll(() => video.currentTime).toBeGreaterThan(0);
  await expect.poll(controls).toEqual(['film_pause', 'film_back']);
  await expect.poll(cover).toBeNull();

  await userEvent.click(drawn.find('film_pause'));
  await expect.poll(() => video.paused).toBe(true);
  expect(cover()).toBeNull();
  await expect.poll(controls).toContain('film_expand');
  await userEvent.click(drawn.find('film_expand'));
  expect(drawn.runs.map(({ action }) => action.url)).toEqual(['/film']);

  video.currentTime = video.duration - 0.1;
  await userEvent.click(drawn.find('film_play'));
  await expect.poll(cover).not.toBeNull();
});

test('a film that nobody can see stops', async () => {
  const { video } = draw(film);
  await userEvent.click(drawn.find('film_play'));
  await expect.poll(() => video.paused).toBe(false);
  // As a page does that lies below another one
  drawn.element.style.contentVisibility = 'hidden';
  await expect.poll(() => video.paused).toBe(true);
});

test.each(['/api/pictures/missing.webm', 'javascript:alert(1)', 'base64;AAAA'])(
  'a film that does not come says so, and one report names it: %s',
  async (video) => {
    const { controls } = draw({ ...film, video, showCloseButton: true });
    await expect.poll(() => drawn.element.textContent).toBe('Try again');
    await userEvent.click(drawn.find('film_play'));
    await expect.poll(controls).toEqual(['film_play', 'film_back']);
    await expect.poll(() => drawn.element.textContent).toBe('Try again');
    const told = drawn.problems.map(({ key, error }) => [key, String(error)]);
    expect(told).toEqual([['film', expect.stringContaining("can't be played")]]);
  },
);

test('waits for an address that the page does not know yet', () => {
  draw({ video: { value: '', reactivePath: 'film' } });
  expect(drawn.problems).toEqual([]);
});

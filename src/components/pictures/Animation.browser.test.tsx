/*
 * Draws Lottie animations in a real browser with a faked `fetch`, and checks which document
 * actions run, how large the frame is, and what is reported on failure. The tests share
 * `drawAnimation`, which answers requests with a tiny animation unless a test passes another
 * answer. Loading and playing are asynchronous, so the tests poll the recorded actions before they
 * check anything that depends on them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { drawNodes } from '../testing';

// Gives `window.fetch` back to the next test, because `drawAnimation` replaces it globally.
afterEach(() => vi.restoreAllMocks());

/** A Lottie animation of a square that lasts two frames. */
const squareAnimation = {
  v: '5.5.0',
  fr: 60,
  ip: 0,
  op: 3,
  w: 200,
  h: 100,
  fonts: { list: [{ fFamily: 'Evil', fName: 'Evil', fPath: 'https://elsewhere.example/a.css', origin: 1 }] },
  layers: [{ ty: 1, ind: 1, ip: 0, op: 3, st: 0, sw: 200, sh: 100, sc: '#a47be8', ks: {} }],
};

const action = (name: string) => ({ type: 'get', url: `action:${name}` });

/**
 * The answer is a function because the body of a `Response` can be read only once, so each request
 * needs a new one.
 */
function drawAnimation(parameters: object, answer: () => Response = () => Response.json(squareAnimation)) {
  vi.spyOn(window, 'fetch').mockImplementation(async () => answer());
  const drawn = drawNodes([
    {
      type: 'imageAnimation',
      key: 'a',
      parameters: {
        path: 'https://animations.example/square.json',
        onLoaded: action('loaded'),
        onFinished: action('finished'),
        onError: action('error'),
        ...parameters,
      },
    },
  ]);
  // Cuts off the seven characters of "action:", so "action:loaded" becomes "loaded". `events` is a
  // function, so that polling sees the runs up to that moment.
  return { ...drawn, events: () => drawn.runs.map(({ action }) => action.url?.slice(7)) };
}

test.each([
  [{}, ['loaded', 'finished']],
  [{ animate: false }, ['loaded']],
  [{ reverse: true }, ['loaded', 'finished']],
  [{ repeat: true }, ['loaded', 'finished']],
  [{ repeat: true, reverse: true }, ['loaded', 'finished', 'finished', 'finished']],
])('an animation with %o runs the actions %o', async (parameters, expected) => {
  const { events, find, remove } = drawAnimation(parameters);
  // Compares only the beginning, since an animation that repeats in both directions may already
  // have run "finished" more often than the four expected events.
  await expect.poll(() => events().slice(0, expected.length)).toEqual(expected);
  // Wait until another animation has ended. If the first one sent an event too often, the event would arrive in the
  // meantime.
  const next = drawAnimation({});
  await expect.poll(next.events).toContain('finished');
  next.remove();
  // The row with four events is left out here: its animation goes on sending "finished", so its
  // full list has no fixed length.
  if (expected.length < 4) expect(events()).toEqual(expected);
  expect(find('a').getBoundingClientRect()).toMatchObject({ width: 200, height: 100 });
  remove();
});

test.each([
  [{ width: 100 }, [100, 100]],
  [{ height: 50 }, [50, 50]],
  [{ width: 100, height: 50 }, [100, 50]],
])(
  'an animation of 200 by 100 pixels with %o gets a frame of %o pixels before it has loaded',
  async (parameters, [width, height]) => {
    const { events, find, remove } = drawAnimation(parameters);
    // Checked without waiting, so the size comes from the parameters alone: a width of 100 without
    // a height gives 100 by 100, although the animation is 200 by 100. The same check after
    // loading shows that the content around it doesn't move.
    expect(find('a').getBoundingClientRect()).toMatchObject({ width, height });
    await expect.poll(events).toContain('loaded');
    expect(find('a').getBoundingClientRect()).toMatchObject({ width, height });
    remove();
  },
);

test.each([
  ['is missing', () => new Response('', { status: 404 })],
  ['is no JSON', () => new Response('<html>')],
  ['is no animation', () => Response.json({ layers: 'none' })],
  ['can not be read by the player', () => Response.json({ ...squareAnimation, layers: [{ ty: 4, ks: {} }] })],
])('reports once that the animation file %s', async (_, answer) => {
  const { events, problems, remove } = drawAnimation({}, answer);
  await expect.poll(events).toEqual(['error']);
  // One failure must give exactly one report as well as one "error" action.
  expect(problems).toHaveLength(1);
  remove();
});

test('an animation does not load the fonts that its file names', async () => {
  const { events, remove } = drawAnimation({});
  await expect.poll(events).toContain('finished');
  // The font's `fPath` is on a host with "elsewhere" in its name, so a stylesheet link added for
  // it would match. Waiting for "finished" first gives the player time to add one.
  expect(document.querySelector('link[href*=elsewhere]')).toBeNull();
  remove();
});

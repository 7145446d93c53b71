/*
 * Checks, with a stubbed download, that wrapped license lines are joined while short lines and
 * blank lines keep their breaks.
 */
import { expect, test, vi } from 'vitest';
import { createLicencesPage } from './licencesPage';

test('joins the lines of each paragraph of a license', async () => {
  // The line ending in "long" has 65 characters, over the limit of 60, so it is joined.
  const text = `Copyright 2026 Ann
Copyright 2027 Ben

1. Whoever has a copy of this work may give it to others, as long\r
   as they say whose work it is.

2. There is no warranty.`;
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json([{ name: 'work', text }]));
  const { render } = await createLicencesPage(undefined);
  vi.restoreAllMocks();
  expect(JSON.stringify(render)).toContain(
    JSON.stringify(`Copyright 2026 Ann
Copyright 2027 Ben

1. Whoever has a copy of this work may give it to others, as long as they say whose work it is.

2. There is no warranty.`),
  );
});

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
// @ts-expect-error plain JavaScript, so that it can install what is missing
import { buildAppAndGallery } from '../scripts/build.mjs';

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder with the production build of the app. */
    readonly app: string;
  }
}

/** Builds the app once for all tests that use it, and again when tests rerun in watch mode. */
export default async function setup(project: TestProject) {
  // A temporary folder, because a running app may be served from the usual one.
  const folder = mkdtempSync(join(tmpdir(), 'app-'));
  const build = async () => {
    const { NODE_ENV } = process.env;
    process.env.NODE_ENV = 'production';
    await buildAppAndGallery(folder);
    process.env.NODE_ENV = NODE_ENV;
  };
  await build();
  project.provide('app', folder);
  project.onTestsRerun(build);
  return () => rmSync(folder, { recursive: true });
}

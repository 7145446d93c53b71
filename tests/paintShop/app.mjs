// Reads the files of the built app, for shops that serve the app.
import { spawnSync } from 'node:child_process';
import { readFile } from 'node:fs/promises';

const project = new URL('../../', import.meta.url);

/** Returns a function that reads a file of the app: from a running app if `appUrl` is given, else from a new build. */
export function createAppFileReader(appUrl) {
  const files = new Map();
  const load = async (path) => {
    const answer = await fetch(appUrl + path, { headers: { accept: '*/*' } });
    return answer.ok ? Buffer.from(await answer.arrayBuffer()) : undefined;
  };
  const read = (path) => readFile(new URL(`dist${path}`, project)).catch(() => undefined);
  if (!appUrl) spawnSync('npm', ['run', 'build'], { cwd: project, stdio: 'inherit' });
  return (path) => {
    if (!files.has(path)) files.set(path, appUrl ? load(path) : read(path));
    return files.get(path);
  };
}

// Reads the files of the built app, for shops that serve the app.
import { spawnSync } from 'node:child_process';
import { readFile } from 'node:fs/promises';

const project = new URL('../../', import.meta.url);

/** Returns a function that reads a file of the app: from a running app if `appUrl` is given, else from a new build. */
export function createAppFileReader(appUrl) {
  const files = new Map();
  const download = async (path) => {
    const response = await fetch(appUrl + path, { headers: { accept: '*/*' } });
    return response.ok ? Buffer.from(await response.arrayBuffer()) : undefined;
  };
  const readFromBuild = (path) => readFile(new URL(`dist${path}`, project)).catch(() => undefined);
  if (!appUrl) spawnSync('npm', ['run', 'build'], { cwd: project, stdio: 'inherit' });
  return (path) => {
    if (!files.has(path)) files.set(path, appUrl ? download(path) : readFromBuild(path));
    return files.get(path);
  };
}

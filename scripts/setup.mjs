// Installs what is missing on this machine: the packages, and two browsers for the tests. This file may import only
// built-in modules of Node.js, because it runs before the packages are installed.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brotliDecompressSync } from 'node:zlib';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

export function ensurePackages() {
  const installed = join(root, 'node_modules', '.package-lock.json');
  const wanted = join(root, 'package-lock.json');
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return;
  console.log('Installing packages ...');
  run('npm', ['ci', '--no-audit', '--no-fund']);
}

/** Returns the path of a Chromium browser. If none is installed, tries to install one with apt-get. */
export function findOrInstallChromium() {
  const found = findChromium();
  if (found) return found;
  if (process.platform === 'linux' && process.getuid?.() === 0 && onPath('apt-get')) {
    console.log('Installing Chromium ...');
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    const options = { stdio: ['ignore', 'ignore', 'inherit'], env };
    spawnSync('apt-get', ['update'], options);
    spawnSync('apt-get', ['install', '-y', '--no-install-recommends', 'chromium'], options);
  }
  const now = findChromium();
  if (now) return now;
  console.error(
    'The tests need a Chromium: install it (on Debian: apt-get install chromium), or name one with CHROMIUM=PATH.',
  );
  process.exit(1);
}

/**
 * Returns the path of Chrome 119, the oldest version that the app supports. If it can't be installed, the result is
 * empty and the tests skip this browser.
 */
export function findOrInstallOldestChrome() {
  const folder = join(root, '.cache', 'chrome119');
  const program = join(folder, 'chrome');
  if (existsSync(program)) return program;
  try {
    if (`${process.platform} ${process.arch}` !== 'linux x64') throw new Error('There is none for this machine.');
    console.log('Fetching Chrome 119 ...');
    const fetching = ['install', '--prefix', folder, '--ignore-scripts', '--no-audit', '--no-fund'];
    execFileSync('npm', [...fetching, '@sparticuz/chromium@119.0.0'], { stdio: ['ignore', 'ignore', 'inherit'] });
    const packed = readFileSync(join(folder, 'node_modules/@sparticuz/chromium/bin/chromium.br'));
    writeFileSync(`${program}.part`, brotliDecompressSync(packed), { mode: 0o755 });
    renameSync(`${program}.part`, program);
    return program;
  } catch (error) {
    console.warn(`The app is not tried in Chrome 119: ${error.message}`);
    return '';
  }
}

function findChromium() {
  const places = [
    process.env.CHROMIUM,
    ...['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'].map(onPath),
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  ];
  return places.find((place) => place && existsSync(place));
}

function onPath(program) {
  const folders = (process.env.PATH ?? '').split(process.platform === 'win32' ? ';' : ':');
  return folders.map((folder) => join(folder, program)).find((place) => existsSync(place));
}

export function run(program, args, env = {}) {
  try {
    execFileSync(program, args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } });
  } catch (error) {
    process.exit(error.status ?? 1);
  }
}

// Installs what is missing on this machine: the packages, and two browsers for the tests. This file may import only
// built-in modules of Node.js, because it runs before the packages are installed.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brotliDecompressSync } from 'node:zlib';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Installs the packages of `package-lock.json`, unless they are already installed. Exits if that fails. */
export function installPackagesIfOutdatedOrExit() {
  const installed = join(root, 'node_modules', '.package-lock.json');
  const wanted = join(root, 'package-lock.json');
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return;
  console.log('Installing packages ...');
  runOrExit('npm', ['ci', '--no-audit', '--no-fund']);
}

/** Returns the path of a Chromium browser. If there is none, installs one with apt-get where that is possible. */
export function findOrInstallChromiumOrExit() {
  if (!findInstalledChromium() && canUseAptGet()) installChromiumPackage();
  const path = findInstalledChromium();
  if (path) return path;
  console.error(
    'The tests need a Chromium: install it (on Debian: apt-get install chromium), or name one with CHROMIUM=PATH.',
  );
  process.exit(1);
}

/** Whether packages can be installed with apt-get. On most systems, only the user root may do that. */
function canUseAptGet() {
  const isRootOnLinux = process.platform === 'linux' && process.getuid?.() === 0;
  return isRootOnLinux && findProgram('apt-get') !== undefined;
}

function installChromiumPackage() {
  console.log('Installing Chromium ...');
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const options = { stdio: ['ignore', 'ignore', 'inherit'], env };
  spawnSync('apt-get', ['update'], options);
  spawnSync('apt-get', ['install', '-y', '--no-install-recommends', 'chromium'], options);
}

/**
 * Returns the path of Chrome 119, the oldest version that the app supports. If Chrome 119 can't be installed, returns an
 * empty text, and the tests skip this browser.
 */
export function installOldestChromeIfPossible() {
  const program = join(root, '.cache', 'chrome119', 'chrome');
  if (existsSync(program)) return program;
  if (`${process.platform} ${process.arch}` !== 'linux x64') {
    console.warn('The tests skip Chrome 119, which is only available for Linux on x64.');
    return '';
  }
  try {
    downloadOldestChrome(program);
    return program;
  } catch (error) {
    console.warn(`The tests skip Chrome 119, because it can't be installed: ${error.message}`);
    return '';
  }
}

function downloadOldestChrome(program) {
  console.log('Installing Chrome 119 ...');
  const folder = dirname(program);
  const options = ['--prefix', folder, '--ignore-scripts', '--no-audit', '--no-fund'];
  execFileSync('npm', ['install', ...options, '@sparticuz/chromium@119.0.0'], {
    stdio: ['ignore', 'ignore', 'inherit'],
  });
  const compressed = readFileSync(join(folder, 'node_modules/@sparticuz/chromium/bin/chromium.br'));
  // The file gets its final name only when it is complete, in case somebody stops the installation.
  writeFileSync(`${program}.part`, brotliDecompressSync(compressed), { mode: 0o755 });
  renameSync(`${program}.part`, program);
}

function findInstalledChromium() {
  const places = [
    process.env.CHROMIUM,
    ...['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'].map(findProgram),
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  ];
  return places.find((place) => place && existsSync(place));
}

/** Returns the path of a program, if one of the folders in the variable PATH contains it. */
function findProgram(program) {
  const folders = (process.env.PATH ?? '').split(process.platform === 'win32' ? ';' : ':');
  return folders.map((folder) => join(folder, program)).find((place) => existsSync(place));
}

export function runOrExit(program, args, env = {}) {
  try {
    execFileSync(program, args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } });
  } catch (error) {
    process.exit(error.status ?? 1);
  }
}

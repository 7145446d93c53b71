import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { icons } from './scripts/assets/icons.ts';

export default defineConfig({
  plugins: [react(), icons()],
  publicDir: 'assets',
  build: { target: 'chrome111', reportCompressedSize: false },
  test: {
    projects: [
      {
        extends: true,
        test: { name: 'node', include: ['**/*.test.{ts,tsx}'], exclude: ['**/*.browser.test.*', 'node_modules/**'] },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['**/*.browser.test.{ts,tsx}'],
          exclude: ['node_modules/**'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: process.env.CHROMIUM || '/usr/bin/chromium' } }),
            instances: [{ browser: 'chromium', viewport: { width: 390, height: 844 } }],
          },
        },
      },
    ],
  },
});

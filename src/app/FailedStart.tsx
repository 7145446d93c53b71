/*
 * Draws a themed message with one button that reloads the document, and needs only a key-value
 * store, a theme and two texts for that.
 */
import type { ReactNode } from 'react';
import { Button } from '../components/buttons/Button';
import { Text } from '../components/text/Text';
import { ThemeScope } from '../design/ThemeScope';
import { findTheme } from '../design/theme';
import { browserKeyValueStore } from '../platform/keyValueStore';
import { ownText } from '../services/texts/ownText';
import css from './FailedStart.module.css';

/** Stands in for the whole app when it can't be drawn. */
export function FailedStart(): ReactNode {
  const store = browserKeyValueStore();
  // Read at each render without a listener, so a later switch between dark and light doesn't
  // redraw the screen by itself.
  const mode = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light';
  return (
    <ThemeScope theme={findTheme(undefined, mode)}>
      <main className={css.screen}>
        <Text fontFamily="qx-font-family-heading" fontSize="qx-font-size-6" align="center">
          {ownText('offlineMessageDescription', store)}
        </Text>
        <Button text={ownText('offlineRetryButton', store)} onTap={() => location.reload()} />
      </main>
    </ThemeScope>
  );
}

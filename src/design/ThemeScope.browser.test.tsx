/*
 * Draws components into the page of a real browser and reads back their computed styles, because
 * tokens only get their final values through CSS variables. Before each test a new root is
 * created, and it is unmounted afterwards. A counter of renders shows whether a theme change
 * reached the component through React or through CSS alone.
 */
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { cssClass } from './cssClass';
import { ButtonStyle } from './styles/buttons';
import { readCssTokenValue, ThemeOverride, ThemeScope, useStyle, useThemeClassForOverlays } from './ThemeScope';
import { getBuiltInTheme } from './theme';
import { ThemeDocument } from './themeDocument';

let element: HTMLElement;
let root: Root;

beforeEach(() => {
  element = document.body.appendChild(document.createElement('div'));
  root = createRoot(element);
});

afterEach(() => {
  root.unmount();
  element.remove();
});

let draws = 0;

function Box({ id }: { readonly id: string }) {
  draws++;
  const { smallButtonSize } = useStyle(ButtonStyle);
  return (
    <p
      id={id}
      className={cssClass({
        color: 'qx-color-neutral-100',
        width: smallButtonSize,
        paddingLeft: 'qx-space-4',
        paddingRight: 'qx-space-8',
      })}
    />
  );
}

function Dialog() {
  return <div id="dialog" className={useThemeClassForOverlays()} />;
}

/**
 * `flushSync` makes React update the page before `draw` returns. With `root.render` alone, the
 * next line could still read the old styles.
 */
const draw = (node: ReactNode) => flushSync(() => root.render(node));
const find = (id: string) => element.querySelector(`#${id}`) as HTMLElement;
const styleOf = (id: string) => getComputedStyle(find(id));

test('a change of the mode or tokens changes colours and sizes without rendering components again', () => {
  draws = 0;
  // All draws reuse this one element. React skips an identical element unless a context that it
  // reads has changed, so `draws` only grows when `StylesContext` gets a new value.
  const page = <Box id="box" />;

  draw(<ThemeScope theme={getBuiltInTheme('pavov1')}>{page}</ThemeScope>);
  expect(styleOf('box')).toMatchObject({ color: 'rgb(0, 0, 0)', width: '32px' });

  draw(<ThemeScope theme={getBuiltInTheme('pavov1', 'dark')}>{page}</ThemeScope>);
  expect(styleOf('box').color).toBe('rgb(255, 255, 255)');

  expect(draws).toBe(1);

  const styles = { button: { smallButtonSize: 44 } };
  draw(<ThemeScope theme={ThemeDocument.read({ name: 'Big', styles })}>{page}</ThemeScope>);
  expect(styleOf('box').width).toBe('44px');
  expect(draws).toBe(2);

  // Alpha comes first: 80 is about half, then 00, 80 and 00 are red, green and blue, which gives
  // rgba(0, 128, 0, 0.5). The styles are equal to the previous ones, so `useStylesByName` keeps
  // its map and the box isn't rendered.
  const tokens = { modes: { light: { qxColorNeutral100: '#80008000' } } };
  draw(<ThemeScope theme={ThemeDocument.read({ name: 'Green', styles, tokens })}>{page}</ThemeScope>);
  expect(styleOf('box').color).toBe('rgba(0, 128, 0, 0.5)');
  expect(draws).toBe(2);
});

test('an override replaces all tokens or all styles and takes the rest from the app’s theme', () => {
  const { tokens, styles } = ThemeDocument.read({
    name: 'Override',
    tokens: { spacing: { qxSpace4: 20 } },
    styles: { card: {} },
  });
  const app = ThemeDocument.read({
    name: 'App',
    tokens: { spacing: { qxSpace4: 30, qxSpace8: 60 } },
    styles: { button: { smallButtonSize: 44 } },
  });

  draw(
    <ThemeScope theme={app}>
      <ThemeOverride tokens={tokens}>
        <Box id="tokens" />
        <ThemeOverride styles={styles}>
          <Box id="styles" />
        </ThemeOverride>
      </ThemeOverride>
    </ThemeScope>,
  );

  // The override's token set counts as a whole: the right padding is the default 32px, not the
  // app's 60px. The width still comes from the app's styles.
  expect(styleOf('tokens')).toMatchObject({ paddingLeft: '20px', paddingRight: '32px', width: '44px' });
  // The inner override has no tokens, so it takes the app's 30px and not the 20px around it. Its
  // styles lack `button`, so the width is the default 32px and not 44px.
  expect(styleOf('styles')).toMatchObject({ paddingLeft: '30px', paddingRight: '60px', width: '32px' });
});

test('tokens are converted to valid CSS values, which can’t add other declarations', () => {
  const text = cssClass({
    fontFamily: 'qx-font-family-heading',
    fontSize: 'qx-font-size-3',
    fontWeight: 'qx-font-weight-semibold',
    lineHeight: 'qx-font-line-height-6',
    opacity: 'qx-opacity-opaque',
    boxShadow: 'qx-elevation-2',
    borderRadius: 'qx-radius-2 qx-radius-none',
  });
  // Pasted into a rule as it is, this name would close the string, the declaration and the rule,
  // and then hide the body.
  const name = 'Fancy"; color: red; } body { display: none';
  const theme = ThemeDocument.read({
    name: 'Text',
    tokens: { typography: { fontFamily: { qxFontFamilyHeading: name } } },
  });

  draw(
    <ThemeScope theme={theme}>
      <p id="text" className={text} />
      <Dialog />
    </ThemeScope>,
  );

  expect(styleOf('text')).toMatchObject({
    color: 'rgba(0, 0, 0, 0.898)',
    fontSize: '16px',
    fontWeight: '600',
    lineHeight: '24px',
    opacity: '0.1',
    boxShadow: 'rgba(0, 0, 0, 0.08) 0px 0px 8px 0px',
    borderRadius: '8px 0px',
  });
  expect(styleOf('text').fontFamily).toContain('sans-serif');
  expect(getComputedStyle(document.body).display).toBe('block');

  // Outside the scope's <div>, the dialog inherits no tokens, so the values below can only come
  // from its own class.
  document.body.append(find('dialog'));
  expect(readCssTokenValue(document.body.lastElementChild as Element, 'qx-space-4')).toBe('16px');
  expect(readCssTokenValue(document.body.lastElementChild as Element, 'qx-color-interface-surface-primary')).toBe(
    '#0000000c',
  );
  // `afterEach` only removes `element`, so the moved dialog would stay in the body for later
  // tests.
  document.body.lastElementChild?.remove();
});

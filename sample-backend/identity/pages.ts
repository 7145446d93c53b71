/*
 * Builds the sign-in and sign-up pages as complete HTML strings. Each exported function describes
 * its form with English texts and a list of fields, and one shared renderer translates the texts,
 * escapes them and fills in the template. The form has no action, so it posts back to the URL of
 * the page itself. A button that leaves the form posts a field `end`, which `signIn` and `signUp`
 * check before they look at the other fields.
 */
import { translate } from '../languages/translate';

/**
 * The fault is given in English, because `renderPage` translates it together with the labels.
 * There is no property for the password, so the shopper types it again after a refusal.
 */
export interface FormState {
  readonly language: string;
  /** The values that the shopper has already typed into the form. */
  readonly name?: string;
  readonly email?: string;
  /** The error message, if the form was refused. */
  readonly fault?: string;
}

/**
 * The email is taken out to prefill its field, and the rest goes on to `renderPage`, which reads
 * only the language and the fault. The password field gets no value, so its input is rendered
 * empty.
 */
export function signInPage({ email, ...shown }: FormState): string {
  return renderPage(shown, {
    title: 'Welcome back',
    fields: [
      { name: 'email', label: 'Email', type: 'email', autocomplete: 'username', value: email },
      { name: 'password', label: 'Password', type: 'password', autocomplete: 'current-password' },
    ],
    button: 'Sign in',
    otherEnds: { sign_up: 'Create an account', cancel: 'Not now' },
  });
}

/**
 * Works like `signInPage`, but also prefills the name. "new-password" tells password managers to
 * suggest a password instead of filling in a stored one.
 */
export function signUpPage({ name, email, ...shown }: FormState): string {
  return renderPage(shown, {
    title: 'Create an account',
    fields: [
      { name: 'name', label: 'Name', type: 'text', autocomplete: 'name', value: name },
      { name: 'email', label: 'Email', type: 'email', autocomplete: 'email', value: email },
      { name: 'password', label: 'Password', type: 'password', autocomplete: 'new-password' },
    ],
    button: 'Create account',
    otherEnds: { cancel: 'Not now' },
  });
}

interface PageContent {
  readonly title: string;
  readonly fields: readonly Field[];
  readonly button: string;
  /**
   * Buttons that leave the form without submitting it. Maps the result of the sign-in, such as "cancel", to the label
   * of the button.
   */
  readonly otherEnds: Readonly<Record<string, string>>;
}

/**
 * Everything except the label becomes an attribute of the input under the property's own name, so
 * a new property here must be named like an HTML attribute.
 */
interface Field {
  readonly name: string;
  readonly label: string;
  readonly type: string;
  readonly autocomplete: string;
  readonly value?: string | undefined;
}

function renderPage({ language, fault }: FormState, { title, fields, button, otherEnds }: PageContent): string {
  // Escaping comes after translation, so characters such as "&" in a translated text are shown
  // literally too.
  const translated = (english: string) => escapeHtml(translate(english, language));
  // A missing value becomes an empty string, because `htmlAttributes` accepts only strings. Every
  // input is required, so the browser blocks an incomplete form.
  const inputs = fields.map(
    ({ label, value = '', ...rest }) => `
        <label>
          ${translated(label)}
          <input ${htmlAttributes({ ...rest, value })} required />
        </label>`,
  );
  // `formnovalidate` lets the shopper leave while required fields are still empty. For "cancel",
  // the form posts end=cancel.
  const otherButtons = Object.entries(otherEnds).map(
    ([end, label]) => `
        <button ${htmlAttributes({ name: 'end', value: end, class: 'quiet' })} formnovalidate>${translated(label)}</button>`,
  );
  // The main button comes before the others because the Enter key activates the first submit
  // button of a form. Style and script are inserted unescaped, since browsers don't decode
  // character references inside these elements.
  return `<!doctype html>
<html ${htmlAttributes({ lang: language, dir: language.startsWith('ar') ? 'rtl' : 'ltr' })}>
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <meta name="text-scale" content="scale" />
    <meta name="color-scheme" content="light dark" />
    <link rel="icon" href="/app_icon_192.png" />
    <title>${translated(title)}</title>
    <style>${style}</style>
  </head>
  <body>
    <header>
      <picture>
        <source srcset="/trelliq_zuvo/brands/es/brand_logo/zuvo_on_dark.svg" media="(prefers-color-scheme: dark)" />
        <img src="/trelliq_zuvo/brands/es/brand_logo/zuvo_standard.svg" alt="Zuvo Delivery" />
      </picture>
    </header>
    <main>
      <h1>${translated(title)}</h1>
      <form method="post">${fault ? `<p role="alert">${translated(fault)}</p>` : ''}${inputs.join('')}
        <button>${translated(button)}</button>${otherButtons.join('')}
        <p id="offline" role="alert" hidden>${translated('There is no internet connection.')}</p>
      </form>
    </main>
    <script>${script}</script>
  </body>
</html>`;
}

/**
 * Ignores a second tap on the button within ten seconds. The second tap would start the sign-in again, and the response
 * to the first tap would be lost. The script also doesn't send the form while the phone is offline, because the
 * browser's error page would replace everything that the shopper has typed.
 */
const script = `
      let sent = 0;
      const offline = document.getElementById('offline');
      addEventListener('pageshow', () => { sent = 0; });
      addEventListener('online', () => { offline.hidden = true; });
      document.forms[0].addEventListener('submit', (event) => {
        offline.hidden = navigator.onLine;
        if (!navigator.onLine || Date.now() - sent < 10000) event.preventDefault();
        else sent = Date.now();
      });
    `;

/**
 * Turns { name: 'end', value: 'cancel' } into name="end" value="cancel". Only the values are
 * escaped, so the names must come from the code and not from input.
 */
function htmlAttributes(values: Readonly<Record<string, string>>): string {
  return Object.entries(values)
    .map(([name, value]) => `${name}="${escapeHtml(value)}"`)
    .join(' ');
}

function escapeHtml(text: string): string {
  // Replaces each character by its numeric reference in a single pass, so the "&" of a new
  // reference isn't escaped again: "A & B" becomes "A &#38; B". Both kinds of quotes are included
  // because the result is also used inside attributes.
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

/**
 * The dark scheme only redefines colour variables, and a button swaps its colours along with them
 * because it uses the text colour as its background. The margin of -12px reduces the grid's gap of
 * 16px to 4px between neighbouring quiet buttons. The alert rule must not set `display`, which
 * would override the `hidden` attribute of the offline message.
 */
const style = `
      @font-face { font-family: Text; src: url(/api/fonts/text); font-weight: 100 900; font-display: swap; }
      @font-face { font-family: Heading; src: url(/api/fonts/heading); font-display: swap; }
      :root {
        --ground: #fafafa; --card: #fff; --text: #141414; --quiet: #5c5c5c; --line: #8a8a8a; --fault: #b3261e;
        color-scheme: light dark;
      }
      @media (prefers-color-scheme: dark) {
        :root { --ground: #141414; --card: #222; --text: #fafafa; --quiet: #b8b8b8; --fault: #ff8f87; }
      }
      * { box-sizing: border-box; }
      body { margin: 0; background: var(--ground); color: var(--text); font: 1rem/1.5 Text, system-ui, sans-serif; }
      header { display: flex; align-items: center; height: 56px; padding: 0 16px; background: var(--card); }
      header img { display: block; height: 24px; }
      main { max-width: 440px; margin: 0 auto; padding: 28px 16px; }
      h1 { margin: 0 0 20px; font: 600 2rem/1.25 Heading, system-ui, sans-serif; }
      form { display: grid; grid-template-columns: minmax(0, 1fr); gap: 16px; padding: 20px 16px 8px; border-radius: 16px; background: var(--card); }
      label { display: grid; grid-template-columns: minmax(0, 1fr); gap: 6px; color: var(--quiet); font-size: 0.875rem; }
      input {
        min-height: 48px; padding: 0 14px; border: 1px solid var(--line); border-radius: 8px;
        background: none; color: var(--text); font: inherit; font-size: 1rem;
      }
      button { min-height: 48px; border: 0; border-radius: 24px; background: var(--text); color: var(--card); font: inherit; }
      .quiet { background: none; color: var(--text); text-decoration: underline; }
      .quiet + .quiet { margin-top: -12px; }
      :focus-visible { outline: 2px solid #a47be8; outline-offset: 2px; }
      [role=alert] { margin: 0; color: var(--fault); }
    `;

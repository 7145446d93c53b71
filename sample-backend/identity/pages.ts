/** What the shopper has typed, and what is wrong with it. */
interface Typed {
  readonly name?: string;
  readonly email?: string;
  readonly fault?: string;
}

export function signInPage({ email, fault }: Typed): string {
  return page({
    title: 'Welcome back',
    fault,
    fields: [
      field('email', 'Email', 'email', 'username', email),
      field('password', 'Password', 'password', 'current-password'),
    ],
    button: 'Sign in',
    other: ['sign_up', 'Create an account'],
  });
}

export function signUpPage({ name, email, fault }: Typed): string {
  return page({
    title: 'Create an account',
    fault,
    fields: [
      field('name', 'Name', 'text', 'name', name),
      field('email', 'Email', 'email', 'email', email),
      field('password', 'Password', 'password', 'new-password'),
    ],
    button: 'Create account',
    other: undefined,
  });
}

function field(name: string, label: string, type: string, autocomplete: string, value = ''): string {
  const input = `<input name="${name}" type="${type}" autocomplete="${autocomplete}" value="${safe(value)}" required />`;
  return `<label>${label}${input}</label>`;
}

interface Parts {
  readonly title: string;
  readonly fault: string | undefined;
  readonly fields: readonly string[];
  readonly button: string;
  /** How else the journey can end, and what the button for it says. */
  readonly other: readonly [end: string, label: string] | undefined;
}

function page({ title, fault, fields, button, other }: Parts): string {
  const ending = (end: string, label: string) =>
    `<button name="end" value="${end}" class="quiet" formnovalidate>${label}</button>`;
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <meta name="color-scheme" content="light dark" />
    <title>${title}</title>
    <style>${style}</style>
  </head>
  <body>
    <header>
      <picture>
        <source srcset="/trelliq_zuvo/brands/es/brand_logo/zuvo_on_dark.svg" media="(prefers-color-scheme: dark)" />
        <img src="/trelliq_zuvo/brands/es/brand_logo/zuvo_standard.svg" alt="Zuvo Delivery" height="28" />
      </picture>
    </header>
    <main>
      <h1>${title}</h1>
      ${fault ? `<p role="alert">${safe(fault)}</p>` : ''}
      <form method="post">
        ${fields.join('\n        ')}
        <button>${button}</button>
        ${other ? ending(...other) : ''}
        ${ending('cancel', 'Not now')}
      </form>
    </main>
  </body>
</html>`;
}

const style = `
  :root { --ground: #fafafa; --card: #fff; --text: #141414; --quiet: #5c5c5c; --line: #8a8a8a; --brand: #a47be8; --fault: #b3261e; }
  @media (prefers-color-scheme: dark) {
    :root { --ground: #141414; --card: #222; --text: #fafafa; --quiet: #b8b8b8; --line: #8a8a8a; --fault: #ff8f87; }
  }
  * { box-sizing: border-box; }
  body { margin: 0; background: var(--ground); color: var(--text); font: 16px/1.5 'Work Sans Variable', 'Work Sans', system-ui, sans-serif; }
  header { display: flex; align-items: center; height: 56px; padding: 0 16px; background: var(--card); }
  main { max-width: 440px; margin: 0 auto; padding: 24px 16px; }
  h1 { margin: 0 0 20px; font: 600 28px/1.2 Barlow, system-ui, sans-serif; }
  form { display: grid; gap: 16px; padding: 20px 16px; border-radius: 16px; background: var(--card); }
  label { display: grid; gap: 6px; font-size: 14px; color: var(--quiet); }
  input { height: 48px; padding: 0 14px; border: 1px solid var(--line); border-radius: 8px; background: none; color: var(--text); font: inherit; font-size: 16px; }
  input:focus-visible, button:focus-visible { outline: 2px solid var(--brand); outline-offset: 2px; }
  button { height: 48px; border: 0; border-radius: 24px; background: var(--brand); color: #141414; font: 600 16px Barlow, system-ui, sans-serif; }
  .quiet { background: none; color: var(--text); text-decoration: underline; }
  [role=alert] { color: var(--fault); }
`;

function safe(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

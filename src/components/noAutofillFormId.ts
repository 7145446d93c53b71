/**
 * The id of an empty form that is never sent. On every keystroke, browsers check all buttons and fields outside of
 * forms for autofill, which makes typing slow on pages with long lists. Buttons and amount fields belong to this form,
 * so that browsers skip them.
 */
export const noAutofillFormId = 'apart';

if (globalThis.document) {
  const form = document.createElement('form');
  // Hidden, because screen readers would otherwise announce the form as a part of the page.
  Object.assign(form, { id: noAutofillFormId, method: 'dialog', hidden: true });
  document.documentElement.append(form);
}

/**
 * The id of an empty form that is never sent. On every keystroke, browsers check all buttons and fields without a form
 * for autofill. In long lists these checks make typing slow, so buttons and amount fields belong to this form.
 */
export const noAutofillFormId = 'apart';

if (globalThis.document) {
  const form = document.createElement('form');
  // Hidden, because screen readers would otherwise announce the form as a part of the page.
  Object.assign(form, { id: noAutofillFormId, method: 'dialog', hidden: true });
  document.documentElement.append(form);
}

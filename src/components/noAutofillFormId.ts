/**
 * The id of an empty form that is never sent. On every letter that shoppers type, browsers search all buttons and
 * fields without a form for something to autofill. In long lists this makes typing slow, so buttons and amount fields
 * belong to this form.
 */
export const noAutofillFormId = 'apart';

if (globalThis.document) {
  const form = document.createElement('form');
  // The form is hidden, as screen readers would announce it as a part of the page.
  Object.assign(form, { id: noAutofillFormId, method: 'dialog', hidden: true });
  document.documentElement.append(form);
}

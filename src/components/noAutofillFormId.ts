/**
 * With each letter that shoppers type, the browser looks through all fields and buttons without a form, to fill in some. In
 * long lists that takes it longer than all else, so what it can't fill in belongs to this form, which sends nothing.
 */
export const noAutofillFormId = 'apart';

if (globalThis.document) {
  const form = document.createElement('form');
  // Screen readers would name it among the parts of the page.
  Object.assign(form, { id: noAutofillFormId, method: 'dialog', hidden: true });
  document.documentElement.append(form);
}

import { StandalonePage } from '../src/engine/pages/testing';
import { createPageJson, createScopeThatThrowsReportedErrors, loadAllComponents, render } from './measure';

/** Creates product rows with a heart button and buttons for the amount. The last node is a text field for a note. */
function createProductList(count: number): unknown[] {
  const context = { id: 'hearts', contextData: [] };
  const rows = Array.from({ length: count }, (_, index) => {
    const name = { type: 'text', parameters: { text: `Sparkling water ${index}` } };
    const heart = {
      type: 'iconButton',
      key: `heart ${index}`,
      parameters: {
        icon: { iconName: 'heart' },
        variant: { value: 'secondary', reactivePath: `heart ${index}` },
        onTap: { url: `heart ${index}` },
        context,
      },
    };
    const amount = { type: 'quantity', key: `amount ${index}`, parameters: { identifier: `product-${index}` } };
    const children = [{ type: 'expanded', parameters: { child: name } }, heart];
    const product = { type: 'column', parameters: { children: [{ type: 'row', parameters: { children } }, amount] } };
    return { type: 'card', key: `row ${index}`, parameters: { child: product } };
  });
  return [...rows, { type: 'inputText', key: 'note', parameters: { label: 'Anything else?', formId: 'note' } }];
}

/** Shows the product list in the app. */
export async function renderProductList(count: number): Promise<void> {
  await loadAllComponents();
  const scope = createScopeThatThrowsReportedErrors();
  // Simulates the action of the heart buttons. The action's `url` contains the key of the heart in the state "hearts".
  const run: typeof scope.run = ({ url = '' }) => {
    const hearts = scope.states.findOrCreateDeclaredState('hearts');
    hearts?.set(url, hearts.get(url) === 'primary' ? 'secondary' : 'primary');
  };
  render(<StandalonePage document={JSON.parse(createPageJson(createProductList(count)))} scope={{ ...scope, run }} />);
}

/**
 * Shows the same list as `renderProductList`, but as hand-written HTML. The benchmark compares the app with this page.
 */
export function renderHtmlProductList(count: number): void {
  const rows = Array.from({ length: count }, (_, index) => {
    const heart = `<button data-testid="heart ${index}">♡</button>`;
    const amount = `<button>−</button><input value="0"><button data-testid="amount ${index}_quantifier_plus">+</button>`;
    return `<li><div><p>Sparkling water ${index}</p>${heart}</div><div>${amount}</div></li>`;
  });
  document.body.innerHTML = `
    <style>
      main { height: 100vh; overflow: auto }
      ul { display: grid; gap: 8px; margin: 0; padding: 8px }
      li { padding: 8px; border-radius: 8px; box-shadow: 0 1px 4px #0004 }
      div { display: flex; gap: 8px; align-items: center }
      p { flex: 1 }
      button { width: 40px; height: 40px; border-radius: 20px }
    </style>
    <main><ul>${rows.join('')}</ul><label data-testid="note">Anything else? <input></label></main>`;
  document.body.addEventListener('click', ({ target }) => {
    const button = target as HTMLElement;
    const isPlusButton = button.dataset.testid?.endsWith('plus');
    const field = button.previousElementSibling as HTMLInputElement;
    if (isPlusButton) field.value = String(Number(field.value) + 1);
    else if (button.dataset.testid?.startsWith('heart')) button.textContent = '♥';
  });
}

export function scrollToEnd(): void {
  const scroller = document.querySelector('main') as HTMLElement;
  scroller.scrollTop = scroller.scrollHeight;
}

/** Waits for the next event of this type, and then until the browser has drawn the result. */
export function waitUntilFrameDrawnAfterNext(event: 'click' | 'input'): Promise<void> {
  return new Promise((resolve) => {
    const onEvent = () =>
      requestAnimationFrame(() => {
        // Animation frame callbacks run before the browser draws, and messages arrive after that.
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve();
        port2.postMessage(undefined);
      });
    document.addEventListener(event, onEvent, { capture: true, once: true });
  });
}

import type { JsonMap } from '../../records/kinds';
import type { ActionCall } from '../actions/call';
import type { ActionResult } from '../actions/response';
import type { NodeScope } from '../nodes/scope';
import { loadComponents } from './loadComponents';
import type { PageContent } from './PageContent';
import type { Request, Requests } from './requests';

/** A page that sends the shopper elsewhere stays covered so many milliseconds, while the other page opens. */
const leaving = 500;

export interface CoverOptions extends Pick<NodeScope, 'components' | 'report'> {
  /** The document that stands in while a call takes its time; none for calls that go on in the background. */
  placeholder(call: ActionCall): Promise<JsonMap | undefined>;
}

/** The placeholder over a page whose call takes its time. */
export class Cover {
  private standsFor: Request | undefined;
  private lifting: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly content: PageContent,
    private readonly requests: Requests,
    private readonly options: CoverOptions,
  ) {}

  async put(request: Request): Promise<void> {
    try {
      const document = await this.options.placeholder(request.call);
      await loadComponents(this.options.components, document);
      if (!document || !this.requests.has(request)) return;
      this.stop();
      this.standsFor = request;
      this.content.cover(document);
    } catch (error) {
      this.options.report({ type: 'page', error });
    }
  }

  /** An answer has come. The page that was there before shows again, unless the call is still on its way. */
  lift({ render, goTo, reload }: ActionResult, { type, url }: ActionCall): void {
    if (!this.standsFor || this.requests.has(this.standsFor)) return;
    const leaves = !render && (goTo || reload || (type === 'navigation' && url.startsWith('/')));
    this.stop();
    if (!leaves) this.remove();
    else if (this.content.page) this.lifting = setTimeout(() => this.remove(), leaving);
  }

  /** Another page comes over this one, which is to be itself again when the shopper returns. */
  liftUnseen(): void {
    if (this.content.page && !this.requests.has(this.standsFor)) this.remove();
  }

  stop(): void {
    clearTimeout(this.lifting);
  }

  private remove(): void {
    this.stop();
    this.standsFor = undefined;
    this.content.uncover();
  }
}

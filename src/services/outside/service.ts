import { randomId } from '../../platform/randomId';
import { installationId } from '../../platform/settings';
import { isMap, type JsonMap } from '../../records/kinds';
import { parseJson } from '../../records/values';
import { type SectionName, settingOfApp } from '../configuration/sections';
import { Outbox } from './outbox';
import type { OutsideParts } from './parts';

interface Names {
  readonly section: SectionName;
  /** The setting of its section by which the service knows the shop. */
  readonly key: string;
}

const always = async () => true;

/** A service that does not belong to the shop. README.md has the form in which all of them hear of things. */
export class OutsideService {
  readonly #names: Names;
  readonly #parts: OutsideParts;
  readonly #outbox: Outbox<JsonMap>;

  constructor(names: Names, parts: OutsideParts) {
    this.#names = names;
    this.#parts = parts;
    this.#outbox = new Outbox({ ...parts, send: async (calls) => void (await this.#send(calls)) });
  }

  /** Asks for something, or notes that it has happened. It goes out with the next ones, if it still may by then. */
  call(operation: string, details: JsonMap = {}, mayLeave = always): Promise<void> {
    return this.#outbox.add(written(operation, details), mayLeave);
  }

  /** Asks at once, for the answer. It is empty when the configuration leaves the service out. */
  async ask(operation: string, details: JsonMap = {}): Promise<JsonMap> {
    const answer = await this.#send([written(operation, details)]);
    return isMap(answer) ? answer : {};
  }

  flush(): Promise<void> {
    return this.#outbox.flush();
  }

  async #send(calls: readonly JsonMap[]): Promise<unknown> {
    const { sections, device, report } = this.#parts;
    const section = await sections.read(this.#names.section);
    const secret = settingOfApp(section, this.#names.key);
    if (!section.endpoint || !secret) return undefined;
    return post({
      address: String(section.endpoint),
      secret: String(secret),
      content: { device: installationId(device.store), calls },
      report,
    });
  }
}

/** Whoever gets the same a second time knows it by its id. */
function written(operation: string, details: JsonMap): JsonMap {
  return { id: randomId(), time: new Date().toISOString(), operation, ...structuredClone(details) };
}

/** How long an answer may take, in milliseconds, and how long a message may be that outlives the app, in characters. */
const patience = 20_000;
const longest = 60_000;

interface Letter {
  readonly address: string;
  readonly secret: string;
  readonly content: object;
  readonly report: (error: unknown) => void;
}

/** It fails when another try may help. */
export async function post({ address, secret, content, report }: Letter): Promise<unknown> {
  const { href, protocol, origin } = new URL(address, location.origin);
  if (protocol !== 'https:' && origin !== location.origin) throw new Error(`Others could read what ${href} gets.`);
  const body = JSON.stringify(content);
  const answer = await fetch(href, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${secret}` },
    body,
    credentials: 'omit',
    cache: 'no-store',
    keepalive: body.length < longest,
    signal: AbortSignal.timeout(patience),
  });
  const problem = answer.ok ? undefined : new Error(`${href} answers with ${answer.status}.`);
  if (answer.status >= 500) throw problem;
  if (problem) return report(problem);
  const text = await answer.text();
  return text ? parseJson(text) : undefined;
}

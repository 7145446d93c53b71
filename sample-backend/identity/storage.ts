import type { Adapter, AdapterPayload } from 'oidc-provider';
import { database } from '../database';

database.exec(`
  create table if not exists identity (
    model text, id text, document text not null, ends integer, uid text, grantId text, primary key (model, id)
  );
  create index if not exists identityGrants on identity (grantId);
`);

/**
 * How long a refresh token can still be used after its first use. If the shopper leaves the app while it renews the
 * tokens, the response with the new refresh token is lost, and the app has to use the old one again.
 */
const refreshTokenGraceSeconds = 60;

/** Stores the data of the authorization server in the database, so that shoppers stay signed in after a restart. */
export class AuthorizationStorage implements Adapter {
  constructor(private readonly model: string) {}

  async upsert(id: string, payload: AdapterPayload, seconds?: number): Promise<void> {
    database.prepare('delete from identity where ends < ?').run(nowInSeconds());
    database
      .prepare('insert or replace into identity values (?, ?, ?, ?, ?, ?)')
      .run(
        this.model,
        id,
        JSON.stringify(payload),
        seconds ? nowInSeconds() + seconds : null,
        payload.uid ?? null,
        payload.grantId ?? null,
      );
  }

  /**
   * Returns the stored data of a code or token, with the time `consumed` if it was used. A used refresh token is returned
   * without `consumed` until its grace period ends, so that the authorization server accepts it again.
   */
  async find(id: string): Promise<AdapterPayload | undefined> {
    const payload = this.findUnexpired('id', id);
    return Number(payload?.consumed) > nowInSeconds() ? { ...payload, consumed: undefined } : payload;
  }

  async findByUid(uid: string): Promise<AdapterPayload | undefined> {
    return this.findUnexpired('uid', uid);
  }

  /** User codes are for signing in on another device, such as a TV. The shop doesn't use them. */
  async findByUserCode(): Promise<undefined> {}

  /**
   * Stores when a code or token was used. For a refresh token, stores the end of its grace period instead, because
   * `find` treats the token as unused until then.
   */
  async consume(id: string): Promise<void> {
    const end = nowInSeconds() + (this.model === 'RefreshToken' ? refreshTokenGraceSeconds : 0);
    database
      .prepare("update identity set document = json_insert(document, '$.consumed', ?) where model = ? and id = ?")
      .run(end, this.model, id);
  }

  async destroy(id: string): Promise<void> {
    database.prepare('delete from identity where model = ? and id = ?').run(this.model, id);
  }

  async revokeByGrantId(grantId: string): Promise<void> {
    database.prepare('delete from identity where grantId = ?').run(grantId);
  }

  private findUnexpired(column: 'id' | 'uid', value: string): AdapterPayload | undefined {
    const row = database
      .prepare(`select document from identity where model = ? and ${column} = ? and (ends is null or ends >= ?)`)
      .get(this.model, value, nowInSeconds()) as { document: string } | undefined;
    return row && JSON.parse(row.document);
  }
}

function nowInSeconds(): number {
  return Math.trunc(Date.now() / 1000);
}

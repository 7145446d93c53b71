import { randomId } from '../../platform/randomId';
import { isGrantedNow } from '../consent/gate';
import type { Rules } from './parts';

/** Under this key of the tab lies the name that the service against fraud has given the phone. */
export const deviceRiskKey = 'fraud_detection_id';

/** Not "persistent:": after a sign-out somebody else is here. */
const anonymousKey = 'analytics_anonymous_id';

/** By which the product analytics know people who haven't signed in. Undefined as long as they may not. */
export function anonymousId(parts: Rules): string | undefined {
  const { store } = parts.device;
  const mayBeSent = isGrantedNow('targeting', parts) || parts.sections.now('analytics').sendAnonymousId === true;
  if (!mayBeSent) return undefined;
  const id = store.read(anonymousKey) ?? randomId();
  store.write(anonymousKey, id);
  return id;
}

/** Another request that the monitoring service can follow through the backend: a W3C "traceparent". */
export function newTrace(): string {
  const digits = () => randomId().replaceAll('-', '');
  return `00-${digits()}-${digits().slice(0, 16)}-01`;
}

import { randomId } from '../../platform/randomId';
import { isPurposeAllowedNow } from '../consent/permissions';
import type { ConsentDependencies } from './dependencies';

/** Under this key of the tab lies the name that the service against fraud has given the phone. */
export const deviceRiskKey = 'fraud_detection_id';

/** Not "persistent:": after a sign-out somebody else is here. */
const anonymousKey = 'analytics_anonymous_id';

/** By which the product analytics know people who haven't signed in. Undefined as long as they may not. */
export function anonymousIdIfAllowed(parts: ConsentDependencies): string | undefined {
  const { store } = parts.device;
  const mayBeSent =
    isPurposeAllowedNow('targeting', parts) || parts.sections.readNow('analytics').sendAnonymousId === true;
  if (!mayBeSent) return undefined;
  const id = store.read(anonymousKey) ?? randomId();
  store.write(anonymousKey, id);
  return id;
}

/** Another request that the monitoring service can follow through the backend: a W3C "traceparent". */
export function createTraceparent(): string {
  const digits = () => randomId().replaceAll('-', '');
  return `00-${digits()}-${digits().slice(0, 16)}-01`;
}

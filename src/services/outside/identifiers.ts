import { randomUuid } from '../../platform/randomUuid';
import { isPurposeAllowedNow } from '../consent/permissions';
import type { ConsentDependencies } from './dependencies';

/**
 * The key of the id that the fraud detection service has given to this phone. The id is only stored until the tab is
 * closed.
 */
export const deviceRiskKey = 'fraud_detection_id';

/** This key has no prefix "persistent:", so the id is deleted when the shopper signs out. */
const anonymousKey = 'analytics_anonymous_id';

/**
 * Returns the id by which product analytics recognise a shopper who isn't signed in. Undefined if the id may not be
 * sent.
 */
export function ensureAnonymousIdIfAllowed(dependencies: ConsentDependencies): string | undefined {
  const { store } = dependencies.device;
  const mayBeSent =
    isPurposeAllowedNow('targeting', dependencies) ||
    dependencies.sections.readNowAndRefreshIfOutdated('analytics').sendAnonymousId === true;
  if (!mayBeSent) return undefined;
  const id = store.read(anonymousKey) ?? randomUuid();
  store.write(anonymousKey, id);
  return id;
}

/** The analytics context of a shopper who doesn't allow analytics: an empty JSON object in base64. */
export const emptyAnalyticsContext = btoa('{}');

/** Creates a W3C "traceparent" header, with which the monitoring service can follow a request through the backend. */
export function createTraceparent(): string {
  const digits = () => randomUuid().replaceAll('-', '');
  return `00-${digits()}-${digits().slice(0, 16)}-01`;
}

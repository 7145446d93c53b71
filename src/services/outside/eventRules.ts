import { boolean, listOf, text } from '../../records/codecs';
import type { RecordOf, record } from '../../records/record';
import { isTrackingOnWithNeededConsent } from '../consent/permissions';
import type { ConsentDependencies } from './dependencies';

/** The settings that decide which events a service receives. */
export const eventRules = {
  track: boolean(false),
  /**
   * If true, events are sent even without the shopper's consent. This doesn't apply to the events in `trackDenyList`.
   */
  shouldTrackAllEvents: boolean(false),
  trackDenyList: listOf(text)([]),
};
type EventRules = RecordOf<ReturnType<typeof record<typeof eventRules>>>;

/**
 * Whether the shopper allows the use of their data for targeting. Analytics and marketing services receive no data
 * without this permission, unless the shop's settings make an exception.
 */
export function isTargetingOnWithNeededConsent(dependencies: ConsentDependencies): Promise<boolean> {
  return isTrackingOnWithNeededConsent('targeting', dependencies);
}

/** Whether a service may receive an event: its rules allow this without consent, or the shopper has consented. */
export async function isEventAllowedByRulesOrConsent(
  event: string,
  rules: EventRules,
  dependencies: ConsentDependencies,
): Promise<boolean> {
  return isAllowedWithoutConsent(event, rules) || (rules.track && isTargetingOnWithNeededConsent(dependencies));
}

export function isAllowedWithoutConsent(event: string, rules: EventRules): boolean {
  return rules.shouldTrackAllEvents && !rules.trackDenyList.includes(event);
}

export function isDefined<T>(value: T): value is NonNullable<T> {
  return value !== undefined && value !== null;
}

export function omitNullish(properties: Readonly<Record<string, unknown>>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(properties).filter(([, value]) => isDefined(value)));
}

import { boolean, listOf, text } from '../../records/codecs';
import type { RecordOf, record } from '../../records/record';
import { isGranted } from '../consent/gate';
import type { Rules } from './parts';

/** What the section of a service says about its events. */
export const eventRules = {
  track: boolean(false),
  /** The shop's word that events need no consent, except for these. */
  shouldTrackAllEvents: boolean(false),
  trackDenyList: listOf(text)([]),
};
type EventRules = RecordOf<ReturnType<typeof record<typeof eventRules>>>;

/** The purpose for which these services get what they get. */
export function isTargeting(parts: Rules): Promise<boolean> {
  return isGranted('targeting', parts);
}

export async function mayHear(event: string, rules: EventRules, parts: Rules): Promise<boolean> {
  const { track, shouldTrackAllEvents, trackDenyList } = rules;
  if (shouldTrackAllEvents && !trackDenyList.includes(event)) return true;
  return track && isTargeting(parts);
}

export function isThere<T>(value: T): value is NonNullable<T> {
  return value !== undefined && value !== null;
}

export function withoutNothing(properties: Readonly<Record<string, unknown>>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(properties).filter(([, value]) => isThere(value)));
}

import type { JsonMap } from '../../records/codecs';

/** The page that a campaign leads to. It also learns which campaign that was. */
export function campaignTarget({ media_source: source, deep_link_value, af_dp }: JsonMap): string | undefined {
  const target = deep_link_value || af_dp;
  if (typeof source !== 'string' || typeof target !== 'string' || !source || !target) return undefined;
  if (/[?&]mediaSource=/.test(target)) return target;
  return addMediaSource(target, source);
}

/** The page that the link opens learns where the shopper has come from. */
export function addMediaSource(link: string, mediaSource: string): string {
  const [address = '', ...place] = link.split(/(?=#)/);
  const query = `${address.includes('?') ? '&' : '?'}${new URLSearchParams({ mediaSource })}`;
  return [address, query, ...place].join('');
}

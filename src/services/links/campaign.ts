import type { JsonMap } from '../../records/codecs';

/** Returns the link to the page of a campaign. The name of the campaign is added to the link as `mediaSource`. */
export function createCampaignPageLink({ media_source: source, deep_link_value, af_dp }: JsonMap): string | undefined {
  const target = deep_link_value || af_dp;
  if (typeof source !== 'string' || typeof target !== 'string' || !source || !target) return undefined;
  if (/[?&]mediaSource=/.test(target)) return target;
  return addMediaSource(target, source);
}

/** Adds the parameter `mediaSource` to a link. This parameter tells the page where the shopper comes from. */
export function addMediaSource(link: string, mediaSource: string): string {
  const [url = '', ...fragment] = link.split(/(?=#)/);
  const parameter = `${url.includes('?') ? '&' : '?'}${new URLSearchParams({ mediaSource })}`;
  return [url, parameter, ...fragment].join('');
}

import type { NetworkParts } from './parts';

/** Refuses a server that shows none of the certificates that the configuration names, if it names any. */
export async function checkCertificate(address: URL, { device, settings }: NetworkParts): Promise<void> {
  const fingerprints = settings()
    .certificates.replace(/[[\]:]/g, '')
    .split(',')
    .flatMap((fingerprint) => fingerprint.trim() || []);
  if (fingerprints.length === 0) return;
  if ((await device.showsCertificate(address, fingerprints)) === false) {
    throw new Error('This connection is not secure!');
  }
}

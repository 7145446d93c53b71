/**
 * Whether a server shows a certificate with one of these SHA-256 fingerprints. Undefined where the phone can't tell: a
 * browser checks certificates by itself and shows them to no page.
 */
export async function showsCertificate(_address: URL, _fingerprints: readonly string[]): Promise<boolean | undefined> {
  return undefined;
}

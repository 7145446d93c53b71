/**
 * Creates a JSON Web Token, signed with an RSA key. No library is used for this, because it would more than double the
 * time of the first request on a cheap phone.
 */
export async function signToken(keyId: string, claims: object, privateKey: string): Promise<string> {
  const encode = (text: string) => new TextEncoder().encode(text);
  const header = { alg: 'RS256', typ: 'JWT', kid: keyId };
  const content = [header, claims].map((part) => encodeBase64Url(encode(JSON.stringify(part)))).join('.');
  const signature = await crypto.subtle.sign(algorithm.name, await importPrivateKey(privateKey), encode(content));
  return `${content}.${encodeBase64Url(new Uint8Array(signature))}`;
}

const algorithm = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' };

/** Imports a key. Scripts can sign with it, but can't read it. */
async function importPrivateKey(pem: string): Promise<CryptoKey> {
  const base64 = pem.replace(/-----[^-]+-----|\s/g, '');
  const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
  const key = pem.includes('BEGIN RSA') ? convertToPkcs8(bytes) : bytes;
  return crypto.subtle.importKey('pkcs8', key, algorithm, false, ['sign']);
}

/** Converts a private key from the older format PKCS #1 to PKCS #8, the only one that browsers can import. */
function convertToPkcs8(key: Uint8Array): Uint8Array<ArrayBuffer> {
  // In this encoding (DER), a long element begins with one byte for its type, the byte 0x82, and two bytes for its
  // length.
  const startOf = (type: number, length: number) => [type, 0x82, length >> 8, length & 0xff];
  const version = [0x02, 1, 0];
  const rsaAlgorithm = [0x30, 13, 0x06, 9, 0x2a, 0x86, 0x48, 0x86, 0xf7, 0x0d, 1, 1, 1, 0x05, 0];
  const beforeKey = [...version, ...rsaAlgorithm, ...startOf(0x04, key.length)];
  return Uint8Array.from([...startOf(0x30, beforeKey.length + key.length), ...beforeKey, ...key]);
}

/** Encodes bytes as base64url: base64 without the characters that URLs escape. */
function encodeBase64Url(bytes: Uint8Array): string {
  const base64 = btoa(String.fromCharCode(...bytes));
  return base64.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '');
}

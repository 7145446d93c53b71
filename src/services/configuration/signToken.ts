/**
 * Creates a JSON Web Token, signed with an RSA key. On a cheap phone, a library for this takes longer than the rest of
 * the first request.
 */
export async function signToken(keyName: string, claims: object, privateKey: string): Promise<string> {
  const parts = [{ alg: 'RS256', typ: 'JWT', kid: keyName }, claims].map((part) =>
    encodeBase64Url(new TextEncoder().encode(JSON.stringify(part))),
  );
  const text = parts.join('.');
  const signature = await crypto.subtle.sign(
    algorithm.name,
    await importPrivateKey(privateKey),
    new TextEncoder().encode(text),
  );
  return `${text}.${encodeBase64Url(new Uint8Array(signature))}`;
}

const algorithm = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' };

/** Imports a key. Scripts can sign with it, but can't read it. */
async function importPrivateKey(pem: string): Promise<CryptoKey> {
  const letters = pem.replace(/-----[^-]+-----|\s/g, '');
  const bytes = Uint8Array.from(atob(letters), (character) => character.charCodeAt(0));
  const document = pem.includes('BEGIN RSA') ? addKeyHeader(bytes) : bytes;
  return crypto.subtle.importKey('pkcs8', document, algorithm, false, ['sign']);
}

/** Converts a private key from the older format PKCS #1 to PKCS #8, the only one that browsers can import. */
function addKeyHeader(key: Uint8Array): Uint8Array<ArrayBuffer> {
  const long = (tag: number, length: number) => [tag, 0x82, length >> 8, length & 0xff];
  const kind = [0x02, 1, 0, 0x30, 13, 0x06, 9, 0x2a, 0x86, 0x48, 0x86, 0xf7, 0x0d, 1, 1, 1, 0x05, 0];
  const head = [...kind, ...long(0x04, key.length)];
  return Uint8Array.from([...long(0x30, head.length + key.length), ...head, ...key]);
}

/** Encodes bytes as base64url: base64 without the characters that URLs escape. */
function encodeBase64Url(bytes: Uint8Array): string {
  const letters = btoa(String.fromCharCode(...bytes));
  return letters.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '');
}

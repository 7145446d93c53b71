import { createPrivateKey, createPublicKey, randomBytes } from 'node:crypto';
import { loadOrCreatePrivateKey, loadText } from '../database';

/** The key with which the authorization server signs tokens. */
export const signingKey = createPrivateKey(loadOrCreatePrivateKey('token key'));

/** The key with which the backend verifies the signatures of tokens. */
export const publicKey = createPublicKey(signingKey);

export const cookieKey = loadText('cookie key', () => randomBytes(32).toString('hex'));

import { createPrivateKey, createPublicKey, randomBytes } from 'node:crypto';
import { loadOrCreatePrivateKey, loadOrCreateText } from '../database';

/** The key with which the authorization server signs tokens. */
export const signingKey = createPrivateKey(loadOrCreatePrivateKey('token key'));

/** The key with which the backend verifies the signatures of tokens. */
export const publicKey = createPublicKey(signingKey);

export const cookieKey = loadOrCreateText('cookie key', () => randomBytes(32).toString('hex'));

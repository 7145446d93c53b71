import { signToken } from '../configuration/signToken';
import type { ContactChoice } from './choices';

/** Converts a shopper's choices to the format of the consent service, which needs the keys in this order. */
export function createConsentReceipt(
  identifier: string,
  collectionToken: string,
  choices: readonly ContactChoice[],
  { apiKey, country }: { readonly apiKey: string; readonly country: string },
) {
  return {
    identifier,
    test: String(apiKey.includes('-test')),
    requestInformation: collectionToken,
    dsDataElements: { Country: country.toUpperCase() },
    purposes: groupBy(choices, 'purposeId').map(([Id, purpose]) => ({
      Id,
      TransactionType: transactionType(purpose),
      CustomPreferences: groupBy(purpose, 'purposeCategoryId').map(([category, options]) => ({
        Id: category,
        Options: options.filter(({ enabled }) => enabled === 1).map(({ categoryOptionId }) => categoryOptionId),
        TransactionType: transactionType(options),
      })),
    })),
  };
}

/** Groups choices by an id, in the order in which the ids first appear. */
function groupBy(
  choices: readonly ContactChoice[],
  key: 'purposeId' | 'purposeCategoryId',
): readonly (readonly [id: string, choices: readonly ContactChoice[]])[] {
  return [...new Set(choices.map((choice) => choice[key]))].map(
    (id) => [id, choices.filter((choice) => choice[key] === id)] as const,
  );
}

function transactionType(choices: readonly ContactChoice[]): string {
  if (choices.some(({ enabled }) => enabled === 1)) return 'CONFIRMED';
  return choices.some(({ enabled }) => enabled === -1) ? 'OPT_OUT' : 'WITHDRAWN';
}

/**
 * Creates a token that proves to the consent service that a receipt comes from this app. The token is valid for 5
 * minutes.
 */
export function createTokenForConsentReceipt(shopperId: string, privateKey: string): Promise<string> {
  const claims = { sub: shopperId, exp: Math.floor(Date.now() / 1000) + 300 };
  return signToken('Mavo_Skelt_Notification_Preferences_UK', claims, privateKey);
}

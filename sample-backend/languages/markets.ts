/** Where the shop delivers, and what it speaks. Everybody is named as they name themselves. */
export const countries: Readonly<Record<string, string>> = { US: 'United States', CO: 'Colombia', EG: 'مصر' };
export const languages: Readonly<Record<string, string>> = {
  'en-US': 'English',
  'es-CO': 'Español',
  'ar-EG': 'العربية',
};

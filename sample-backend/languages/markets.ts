/** The countries in which the shop delivers, and its languages. Each name is in its own language. */
export const countries: Readonly<Record<string, string>> = { US: 'United States', CO: 'Colombia', EG: 'مصر' };
export const languages: Readonly<Record<string, string>> = {
  'en-US': 'English',
  'es-CO': 'Español',
  'ar-EG': 'العربية',
};

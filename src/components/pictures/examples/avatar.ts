import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = "Somebody's picture in a circle, or their initials while there is none.";

export const examples: Examples = {
  'Three sizes': ['small', 'medium', 'large'].map((size) => node('avatar', { initials: 'AB', size })),
  'A picture': node('avatar', { image: '/api/pictures/apple.svg', initials: 'AB', semanticLabel: 'Ana Blanco' }, 'ana'),
  'A background of its own': node('avatar', {
    initials: 'ZU',
    styleOverrides: { backgroundColor: 'qx-color-brand-accent-warm-basis' },
  }),
};

/*
 * Supplies the sample avatars for a catalogue: a description and a map from caption to node, where
 * one list of three names yields a row of nodes that differ only in size.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = "The image of a person in a circle, or the person's initials.";

export const examples: Examples = {
  'Values of "size"': ['small', 'medium', 'large'].map((size) => node('avatar', { initials: 'AB', size })),
  'With an image': node(
    'avatar',
    { image: '/api/pictures/apple.svg', initials: 'AB', semanticLabel: 'Ana Blanco' },
    'ana',
  ),
  'A custom background': node('avatar', {
    initials: 'ZU',
    styleOverrides: { backgroundColor: 'qx-color-brand-accent-warm-basis' },
  }),
};

/*
 * Sample documents for the `headerStore` component, covering optional content, colours and an
 * older property.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = "The heading of a store's page: the store's image, name and description.";

/**
 * "Express" has no description, so the view leaves that text out entirely. In "Custom colours",
 * `textColor` applies to both the name and the description. The last sample has `background` at
 * the top level, where older documents keep it; conversion moves the value to
 * `styleOverrides.backgroundColor`.
 */
export const examples: Examples = {
  'A store': node(
    'headerStore',
    {
      path: '/api/pictures/banner_groceries.svg',
      title: 'Harbour Grocery',
      description: 'Fresh every morning, open until midnight',
    },
    'store',
  ),
  'A long name': node('headerStore', {
    path: '/api/pictures/banner_snacks.svg',
    title: 'The little corner shop by the old lighthouse',
    description: 'Snacks, ice and cold drinks, delivered in 25 minutes within two kilometres of the harbour',
  }),
  'Only a name': node('headerStore', { path: '/api/pictures/banner_delivery.svg', title: 'Express' }),
  'Custom colours': node('headerStore', {
    path: '/api/pictures/banner_cold_drinks.svg',
    title: 'Cold & Quick',
    description: 'Drinks at four degrees',
    styleOverrides: {
      backgroundColor: 'qx-color-brand-primary-background',
      imageColor: 'qx-color-neutral-0',
      textColor: 'qx-custom-label-oncolor-primary',
    },
  }),
  'An older document with an older colour name': node('headerStore', {
    path: '/api/pictures/cola.svg',
    title: 'Kiosk 24',
    background: 'gray_200',
  }),
};

/*
 * Offers the same carousel component under two names.
 */
import { carousel } from './carousel';

export const components = { carousel, carouselSlider: carousel };

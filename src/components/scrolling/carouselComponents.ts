/*
 * Lists the scrolling components by name; `carouselSlider` draws the same carousel.
 */
import { carousel } from './carousel';
import { pageView } from './pageView';

export const components = { carousel, carouselSlider: carousel, pageView };

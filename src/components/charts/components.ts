/*
 * Gathers the chart components under the names that nodes use as `type`.
 */
import { barChart } from './barChart';
import { donutChart } from './donutChart';

export const components = { barChart, donutChart };

/*
 * Builds sample nodes for the progress ring in its three sizes, with a goal and dots, and with
 * colours that depend on the value.
 */
import { type Examples, heading, node, note, wrap } from '../../../../sample-backend/nodes';

export const about = 'A ring that shows a progress, with a node in the middle.';

/**
 * `more` is spread last, so an example can also replace the label.
 */
const ring = (value: number, more: object, key: string) =>
  node('circularProgressPavo', { value, progressSemanticsLabel: 'Points for a free delivery', ...more }, key);

/**
 * With five colours, 0.3 takes the first, 0.7 the third and 1 the fifth. The second and fourth
 * only keep the others in position.
 */
export const examples: Examples = {
  'Values of "size"': wrap([
    ring(0.25, { size: 'small', child: note('25 %') }, 'small'),
    ring(0.5, { child: heading('50 %') }, 'medium'),
    ring(0.8, { size: 'large', child: heading('80 %') }, 'large'),
  ]),
  'With a goal and dots': ring(
    0.6,
    { size: 'large', goalIcon: 'on', goalIconSemanticsLabel: 'A present', trail: 'on', child: heading('3 of 5') },
    'goal',
  ),
  'Different colours below 0.5, from 0.5 on, and at 1': wrap(
    [0.3, 0.7, 1].map((value) =>
      ring(
        value,
        {
          size: 'small',
          progressColors: [
            'qxColorSemanticErrorBasis',
            'qxColorSemanticErrorBasis',
            'qxColorSemanticWarningBasis',
            'qxColorSemanticWarningBasis',
            'qxColorSemanticSuccessBasis',
          ],
        },
        `colour-${value}`,
      ),
    ),
  ),
};

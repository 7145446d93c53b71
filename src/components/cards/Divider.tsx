import { look } from '../../design/look';
import { DividerStyle } from '../../design/styles/cards';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import type { Props } from '../../engine/nodes/settle';
import { older } from '../older';
import css from './Divider.module.css';
import { DividerDefinition, DividerLegacyProperties } from './definitions';

type DividerProps = Props<typeof DividerDefinition, { readonly className?: string | undefined }>;

/** A line between two things. */
export function Divider({ orientation = 'horizontal', styleOverrides: own, className = '', testId }: DividerProps) {
  const style = useStyle(DividerStyle);
  const size = own?.size ?? style.size;
  const line = look({
    '--size': size,
    // One pixel is the thinnest line there is, and fine screens draw a thinner one.
    '--line': size === 1 ? 0.5 : size,
    color: own?.color ?? style.color,
    marginTop: own?.topMargin ?? style.topMargin,
    marginBottom: own?.bottomMargin ?? style.bottomMargin,
  });
  return <div className={`${css[orientation]} ${line} ${className}`} data-testid={testId} />;
}

export const divider = component(
  DividerDefinition,
  ({ key, ...properties }, self) => <Divider {...properties} testId={self.root['data-testid']} />,
  {
    older: {
      record: DividerLegacyProperties,
      rules: {
        'styleOverrides.color': { from: 'color', as: older.color },
        'styleOverrides.bottomMargin': { from: 'bottomMargin', as: older.space },
        'styleOverrides.topMargin': { from: 'topMargin', as: older.space },
      },
    },
  },
);

import type { axis } from '../../design/enumerations';
import { look } from '../../design/look';
import { DividerStyle } from '../../design/styles/cards';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken, SpaceToken } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { older } from '../older';
import css from './Divider.module.css';
import { DividerDefinition, DividerLegacyProperties } from './definitions';

interface DividerProps extends Overrides {
  /** "horizontal" when not given. */
  readonly orientation?: (typeof axis.names)[number] | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
}

/** What is not given is the theme's. */
interface Overrides {
  readonly color?: ColorToken | undefined;
  /** How thick the line is. */
  readonly size?: number | undefined;
  readonly topMargin?: SpaceToken | undefined;
  readonly bottomMargin?: SpaceToken | undefined;
}

/** A line between two things. */
export function Divider({ orientation = 'horizontal', className = '', testId, ...own }: DividerProps) {
  const style = useStyle(DividerStyle);
  const size = own.size ?? style.size;
  const line = look({
    '--size': size,
    // One pixel is the thinnest line there is, and fine screens draw a thinner one.
    '--line': size === 1 ? 0.5 : size,
    color: own.color ?? style.color,
    marginTop: own.topMargin ?? style.topMargin,
    marginBottom: own.bottomMargin ?? style.bottomMargin,
  });
  return <div className={`${css[orientation]} ${line} ${className}`} data-testid={testId} />;
}

export const divider = component(
  DividerDefinition,
  ({ orientation, styleOverrides }, self) => (
    <Divider orientation={orientation} {...styleOverrides} testId={self.root['data-testid']} />
  ),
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

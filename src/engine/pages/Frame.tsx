import type { ReactNode } from 'react';
import type { floatingActionButtonLocation } from '../../design/enumerations';
import { look } from '../../design/look';
import type { ColorToken } from '../../design/tokens';
import css from './Frame.module.css';

export interface FrameProps {
  readonly appBar?: ReactNode;
  readonly bottomBar?: ReactNode;
  readonly floatingButton?: ReactNode;
  readonly floatingButtonLocation?: (typeof floatingActionButtonLocation.names)[number] | undefined;
  /** A token, or a colour as style sheets write it. */
  readonly background: string;
  /** The colour below the bottom bar, where the phone has its own controls; none for the background. */
  readonly bottomColor?: ColorToken | undefined;
  readonly testId?: string | undefined;
  /** The body. It takes the height that the bars leave. */
  readonly children: ReactNode;
}

/** The frame of a screen: bars that stay, the body between them, and a button that floats above. It fills its place. */
export function Frame(props: FrameProps): ReactNode {
  const { appBar, bottomBar, floatingButton, floatingButtonLocation = 'endFloat', children } = props;
  const floating = floatingButton && <Floating location={floatingButtonLocation}>{floatingButton}</Floating>;
  const high = floatingButtonLocation.endsWith('Top');
  return (
    <div
      className={`${css.frame} ${appBar ? css.topped : ''} ${look({ background: props.background })}`}
      data-testid={props.testId}
    >
      {appBar && <div className={css.top}>{appBar}</div>}
      {high && floating}
      {children}
      {!high && floating}
      {bottomBar && (
        <div
          className={`${css.bottom} ${props.bottomColor ? css.colored : ''} ${look({ background: props.bottomColor })}`}
        >
          {bottomBar}
        </div>
      )}
    </div>
  );
}

function Floating({ location, children }: { location: string; children: ReactNode }): ReactNode {
  const [, mini, side, place] = /^(mini)?(start|center|end)(.*)$/i.exec(location) ?? [];
  return (
    <div className={css.floating} data-mini={mini} data-side={side?.toLowerCase()} data-place={place}>
      <div className={css.button}>{children}</div>
    </div>
  );
}

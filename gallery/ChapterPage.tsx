import type { ReactNode } from 'react';
import type { Piece } from './chapters';
import { Example } from './Example';
import css from './Gallery.module.css';
import { CopyableText } from './Json';
import { Properties } from './Properties';
import type { Table } from './tables';

interface Props {
  readonly name: string;
  readonly pieces: readonly Piece[];
  readonly tables: readonly Table[];
}

/** A chapter of the manual: its text with examples, and tables of the records that it describes. */
export function ChapterPage({ name, pieces, tables }: Props): ReactNode {
  return (
    <>
      <title>{name ? `${name.replaceAll('-', ' ')} – Components` : 'Components'}</title>
      {pieces.map((piece, index) => {
        if ('caption' in piece)
          return <Example key={piece.caption} topic={name} caption={piece.caption} example={piece.document} />;
        const key = `${index}`;
        if ('code' in piece)
          return (
            <div key={key} className={css.code}>
              <CopyableText text={piece.code} />
            </div>
          );
        // biome-ignore lint/security/noDangerouslySetInnerHtml: it stands in this folder
        return <div key={key} className={css.words} dangerouslySetInnerHTML={{ __html: piece.html }} />;
      })}
      <Properties tables={tables} />
    </>
  );
}

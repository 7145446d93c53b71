import type { ReactNode } from 'react';
import { findTitleInChapterFile, type Piece } from './chapters';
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
      <title>{name ? `${findTitleInChapterFile(name)} – Components` : 'Components'}</title>
      {pieces.map((piece, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a chapter never change
        <PieceView key={index} chapter={name} piece={piece} />
      ))}
      <Properties tables={tables} />
    </>
  );
}

function PieceView({ chapter, piece }: { chapter: string; piece: Piece }): ReactNode {
  if ('document' in piece) return <Example galleryPage={chapter} caption={piece.caption} example={piece.document} />;
  if ('code' in piece)
    return (
      <div className={css.code}>
        <CopyableText text={piece.code} />
      </div>
    );
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the HTML comes from our own files in `chapters`
  return <div className={css.words} dangerouslySetInnerHTML={{ __html: piece.html }} />;
}

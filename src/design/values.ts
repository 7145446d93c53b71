import { type Codec, type Field, integer, real, required, text, withFieldFactory } from '../records/codecs';
import { ReadError, wrongTypeError } from '../records/errors';
import { copyWith, type Fields, nested, type RecordOf, type RecordType, record } from '../records/record';
import { iconFontFamily, scrollPhysics } from './enumerations';

/**
 * Creates the record type for a component's style. Its fields are only created when the component is first drawn,
 * because creating the fields of all components at once would slow down the app's start.
 */
export function lazyStyleRecord<F extends Fields>(name: string, createFields: () => F): RecordType<F> {
  let createdRecord: RecordType<F> | undefined;
  const findOrCreate = () => {
    createdRecord ??= record(name, createFields(), { writeNull: true });
    return createdRecord;
  };
  return {
    name,
    get fields() {
      return findOrCreate().fields;
    },
    get defaults() {
      return findOrCreate().defaults;
    },
    read: (document, report) => findOrCreate().read(document, report),
    readGiven: (document, onInvalid, report) => findOrCreate().readGiven(document, onInvalid, report),
    write: (values) => findOrCreate().write(values),
    format: (values) => findOrCreate().format(values),
  };
}

/** A nested record that is never undefined. If a document leaves it out, the field has the record's default values. */
export function nestedWithDefaults<F extends Fields>(type: RecordType<F>): Field<RecordOf<RecordType<F>>> {
  return nested(type)(type.defaults) as Field<RecordOf<RecordType<F>>>;
}

/**
 * A colour in the form "#aarrggbb". In documents, the "#" is optional, and so is the alpha value if the colour is
 * opaque. Short colours such as "#f008" have the alpha value at the end, as in CSS.
 */
export const argb = withFieldFactory<string>({
  read: (color) => parseArgbColor(text.read(color)),
  write: (color) => color,
  format: (color) => color,
});

function parseArgbColor(color: string): string {
  const [, alpha = 'ff', rgb] = /^#?([\da-f]{2})?([\da-f]{6})$/i.exec(expandShortColor(color)) ?? [];
  if (!rgb) throw new ReadError('Expected a colour such as "#ff0000".');
  return `#${alpha}${rgb}`.toLowerCase();
}

/**
 * Expands a short CSS colour to eight digits, with the alpha value first: "#f008" becomes "88ff0000". Returns any other
 * text unchanged.
 */
function expandShortColor(color: string): string {
  const [, red, green, blue, alpha = 'f'] = /^#(\w)(\w)(\w)(\w)?$/.exec(color) ?? [];
  return red ? [alpha, red, green, blue].map((digit) => `${digit}${digit}`).join('') : color;
}

/** Moves the alpha value to the end, where CSS expects it: "#80047af1" becomes "#047af180". */
export function argbToCssColor(argbColor: string): string {
  return `#${argbColor.slice(3)}${argbColor.slice(1, 3)}`;
}

/** A horizontal and a vertical distance. Documents write them as "2.0,4.0". */
export const offset = numberPairCodec<{ readonly x: number; readonly y: number }>(
  (x, y) => ({ x, y }),
  ({ x, y }) => [x, y],
);

/** A width and a height. Documents write them as "28.0,26.0". */
export const dimensions = numberPairCodec<{ readonly width: number; readonly height: number }>(
  (width, height) => ({ width, height }),
  ({ width, height }) => [width, height],
);

/** A duration in milliseconds. Documents write it as a whole number of microseconds. */
export const durationMs = withFieldFactory<number>({
  read: (microseconds) => integer.read(microseconds) / 1000,
  write: (milliseconds) => Math.round(milliseconds * 1000),
  format: formatDuration,
});

/** Returns hours, minutes, seconds and microseconds: 90500 milliseconds are "0:01:30.500000". */
function formatDuration(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  const withZeros = (number: number, length = 2) => String(number).padStart(length, '0');
  const microseconds = withZeros(Math.round((milliseconds % 1000) * 1000), 6);
  return `${Math.floor(seconds / 3600)}:${withZeros(Math.floor(seconds / 60) % 60)}:${withZeros(seconds % 60)}.${microseconds}`;
}

/** A shadow. Without any properties, it is a black outline, one pixel wide. */
export const Shadow = record('PavoBoxShadow', {
  blurRadius: real(0),
  spreadRadius: real(1),
  color: argb('#ff000000'),
  offset: offset({ x: 0, y: 0 }),
});
export type Shadow = RecordOf<typeof Shadow>;

export function shadowField(defaults: Partial<Shadow>): Field<Shadow> {
  return nested(Shadow)(copyWith(Shadow.defaults, defaults));
}

export function shadowToCss({ offset, blurRadius, spreadRadius, color }: Shadow): string {
  return `${offset.x}px ${offset.y}px ${blurRadius}px ${spreadRadius}px ${argbToCssColor(color)}`;
}

/** An icon, given by its name and its font. */
const IconReference = record('IconReference', {
  iconName: required(text()),
  fontFamily: iconFontFamily('PavoIcons'),
});
type IconReference = RecordOf<typeof IconReference>;

export function iconField(defaultName: string): Field<IconReference> {
  return nested(IconReference)(copyWith(IconReference.defaults, { iconName: defaultName }));
}

/** An icon, given by its code point in a font. */
export const Glyph = record(
  'Glyph',
  { iconCode: required(integer()), iconFontFamily: text(), iconFontPackage: text() },
  { writeNull: true },
);
export type Glyph = RecordOf<typeof Glyph>;

export function glyphField(defaultCode: number, defaultFontFamily: string): Field<Glyph> {
  return nested(Glyph)(copyWith(Glyph.defaults, { iconCode: defaultCode, iconFontFamily: defaultFontFamily }));
}

const scrollModeTexts = {
  bouncing: 'bouncingScrollPhysics',
  always: 'alwaysScrollableScrollPhysics',
  never: 'neverScrollableScrollPhysics',
  scrollPhysics: 'scrollPhysics',
};
type ScrollMode = keyof typeof scrollModeTexts;

/**
 * How a component scrolls. In styles, the modes have names such as "neverScrollableScrollPhysics". Any other text means
 * normal scrolling.
 */
export const scrollMode = withFieldFactory<ScrollMode>({
  read: readScrollMode,
  write: (mode) => scrollModeTexts[mode],
  format: scrollPhysics.format,
});

function readScrollMode(modeText: unknown): ScrollMode {
  const given = text.read(modeText);
  const [mode = 'scrollPhysics'] = Object.entries(scrollModeTexts).find(([, name]) => name === given) ?? [];
  return mode as ScrollMode;
}

/** Creates a codec for two numbers in one text, such as "2.0,4.0". */
function numberPairCodec<T>(make: (first: number, second: number) => T, parts: (value: T) => [number, number]) {
  const write = (value: T) =>
    parts(value)
      .map((part) => part.toFixed(1))
      .join(',');
  const codec: Codec<T> = {
    read(value) {
      const [first, second] = text.read(value).split(',').map(parseNumber);
      if (first === undefined || second === undefined) throw new ReadError('Expected two numbers.');
      return make(first, second);
    },
    write,
    format: write,
  };
  return withFieldFactory(codec);
}

function parseNumber(part: string): number {
  const number = part.trim() === '' ? Number.NaN : Number(part);
  if (Number.isNaN(number)) throw wrongTypeError('a number', part);
  return number;
}

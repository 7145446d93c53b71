import { imageAspectRatio, imageFill } from '../../design/enumerations';
import { ImageStyle } from '../../design/styles/pictures';
import { useStyle } from '../../design/ThemeScope';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { fieldKind, isMap, required, text } from '../../records/kinds';
import { nested, record } from '../../records/record';
import { Animation, ImageAnimationDefinition } from './Animation';
import { warner } from './imageAnimation';
import { Picture } from './Picture';

const ImageStyleOverrides = record('ImageStyleOverrides', {
  animatedOpacityDurationMs: bound.integer(),
  assetAnimatedOpacityDurationMs: bound.integer(),
});

/** The package of a bundled picture is never bound; older documents give its former name. */
const assetPackage = fieldKind<string>({
  ...text,
  read(value) {
    const name = isMap(value) ? value.value : value;
    return name === 'trelliq' ? 'trelliq_core' : text.read(name);
  },
});

const ImageDefinition = record('ImageDefinition', {
  ...header,
  path: required(bound.text()),
  fill: bound.oneOf(imageFill)('fit'),
  aspectRatio: bound.oneOf(imageAspectRatio)(),
  customAspectRatioValue: bound.text(),
  package: assetPackage(),
  semanticLabel: bound.text(),
  width: bound.real(),
  height: bound.real(),
  styleOverrides: nested(ImageStyleOverrides)(),
  animation: nested(ImageAnimationDefinition)(),
  onFinished: action(),
});

const ImageLegacyProperties = record('ImageLegacyProperties', {
  fit: text(),
});

export const image = component(
  ImageDefinition,
  ({ path, aspectRatio, customAspectRatioValue, styleOverrides, animation, ...image }, self) => {
    const style = useStyle(ImageStyle);
    const shared = {
      path,
      package: image.package,
      label: image.semanticLabel,
      onFinished: image.onFinished,
      testId: self.root['data-testid'],
    };
    if (path.includes('lottie_') || path.endsWith('.json')) {
      // Only these settings of the animation count beside an image's own.
      const { animate, repeat, reverse, width, height, onLoaded, onError, onWarning } = animation ?? {};
      const settings = { animate, repeat, reverse, width, height, onLoaded, onError };
      return <Animation {...shared} {...settings} onWarning={warner(onWarning)} />;
    }
    return (
      <Picture
        {...shared}
        fill={image.fill}
        width={image.width}
        height={image.height}
        ratio={ratioOf(customAspectRatioValue, aspectRatio, style)}
        styleOverrides={styleOverrides}
      />
    );
  },
  {
    older: {
      record: ImageLegacyProperties,
      rules: { fill: { from: 'fit', as: (fit: string) => fills.get(fit), wins: true } },
    },
    padding: 'no',
  },
);

/** The words of the older "fit" mean other things than those of "fill". */
const fills = new Map<string, string>([
  ['contain', 'fit'],
  ['cover', 'fill'],
  ['fill', 'stretch'],
  ['none', 'tile'],
]);

/** Width divided by height. A ratio of the document's own ("16:9") counts before the theme's. */
function ratioOf(
  own: string | undefined,
  name: (typeof imageAspectRatio.names)[number] | undefined,
  style: ImageStyle,
): number | undefined {
  if (own === undefined) return name && style[ratios[name]];
  const [width = 0, height = 0, more] = own.split(':').map(Number);
  return width > 0 && height > 0 && more === undefined ? width / height : style.aspectRatioRect1;
}

const ratios = {
  square: 'aspectRatioSquare',
  rectangle1: 'aspectRatioRect1',
  rectangle2: 'aspectRatioRect2',
  rectangle3: 'aspectRatioRect3',
  rectangle4: 'aspectRatioRect4',
  rectangle5: 'aspectRatioRect5',
  rectangle6: 'aspectRatioRect6',
} as const;

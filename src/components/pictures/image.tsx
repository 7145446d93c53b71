import type { imageAspectRatio } from '../../design/enumerations';
import { ImageStyle } from '../../design/styles/pictures';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import type { Trigger } from '../../engine/nodes/settle';
import { Animation } from './Animation';
import { ImageAnimationDefinition, ImageDefinition, ImageLegacyProperties } from './definitions';
import { Picture } from './Picture';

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
      rules: { fill: { from: 'fit', as: (fit: unknown) => fills.get(fit), wins: true } },
    },
    padding: 'no',
  },
);

export const imageAnimation = component(
  ImageAnimationDefinition,
  ({ onWarning, key, ...animation }, { root }) => (
    <Animation {...animation} onWarning={warner(onWarning)} testId={root['data-testid']} />
  ),
  { padding: 'no' },
);

/** The words of the older "fit" mean other things than those of "fill". */
const fills = new Map<unknown, string>([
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

function warner(onWarning: Trigger | undefined) {
  return (message: string) => onWarning?.({ error: message }, message);
}

import { imageAspectRatio, imageFill } from '../../design/enumerations';
import { ImageStyle } from '../../design/styles/pictures';
import { useStyle } from '../../design/ThemeScope';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { isMap, required, text, withFieldFactory } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { Animation, ImageAnimationDefinition } from './Animation';
import { runActionWithErrorParameter } from './imageAnimation';
import { Picture } from './Picture';

const ImageStyleOverrides = record('ImageStyleOverrides', {
  /** The fade-in time in milliseconds, for images from the network. */
  animatedOpacityDurationMs: bound.integer(),
  /** The fade-in time in milliseconds, for images that are part of the app or of the document. */
  assetAnimatedOpacityDurationMs: bound.integer(),
});

/** The name of the package that contains a picture. */
const assetPackage = withFieldFactory<string>({ ...text, read: readPackageName });

/**
 * Returns the name of the package that contains a picture. If a document binds the name to a state, only the initial
 * value is used. Older documents call the package "trelliq_core" by its former name "trelliq".
 */
function readPackageName(nameOrBoundValue: unknown): string {
  const name = isMap(nameOrBoundValue) ? nameOrBoundValue.value : nameOrBoundValue;
  return name === 'trelliq' ? 'trelliq_core' : text.read(name);
}

const ImageDefinition = record('ImageDefinition', {
  ...header,
  /**
   * The URL of the image: a web address, or a path on the host of the app such as "/pictures/milk.png". A path that
   * begins with "assets/" is an image of the app, and a text that begins with "base64;" is the image itself. A path
   * that ends with ".json" is an animation.
   */
  path: required(bound.text()),
  /**
   * How the image fills its frame: "fit" shows the whole image, "fill" fills the frame and cuts off the rest of the
   * image, "stretch" distorts the image, and "tile" shows the image in its original size.
   */
  fill: bound.oneOf(imageFill)('fit'),
  /**
   * The ratio of width to height: "rectangle1" is 4:3, "rectangle2" 16:9, "rectangle3" 8:3, "rectangle4" 3:1,
   * "rectangle5" 7.8:1, and "rectangle6" 9:16. If it is set, `height` is ignored.
   */
  aspectRatio: bound.oneOf(imageAspectRatio)(),
  /** A custom ratio of width to height, such as "3:2". Overrides `aspectRatio`. An invalid value counts as 4:3. */
  customAspectRatioValue: bound.text(),
  /** For an image that is part of the app: the package that contains the image. */
  package: assetPackage(),
  /** The text for screen readers. Without this text, screen readers skip the image. */
  semanticLabel: bound.text(),
  /** In pixels. Default: all the available width. */
  width: bound.real(),
  /** In pixels. Default: the available height if it is limited, otherwise the width. */
  height: bound.real(),
  styleOverrides: nested(ImageStyleOverrides)(),
  /** How to play the image if it is an animation. A `path` inside these settings is ignored. */
  animation: nested(ImageAnimationDefinition)(),
  /** The action that runs when the image has loaded, or if it can't be loaded. */
  onFinished: action(),
});

const ImageLegacyProperties = record('ImageLegacyProperties', {
  fit: text(),
});

export const image = component(
  ImageDefinition,
  ({ path, aspectRatio, customAspectRatioValue, styleOverrides, animation, ...image }, self) => {
    const style = useStyle(ImageStyle);
    const sharedProps = {
      path,
      package: image.package,
      label: image.semanticLabel,
      onFinished: image.onFinished,
      testId: self.root['data-testid'],
    };
    if (path.includes('lottie_') || path.endsWith('.json')) {
      // An "image" supports only these settings of its animation. It ignores all others, such as `fit` and
      // `onFinished`.
      const { animate, repeat, reverse, width, height, onLoaded, onError, onWarning } = animation ?? {};
      const settings = { animate, repeat, reverse, width, height, onLoaded, onError };
      const sendWarning = (warning: string) => runActionWithErrorParameter(onWarning, warning);
      return <Animation {...sharedProps} {...settings} onWarning={sendWarning} />;
    }
    return (
      <Picture
        {...sharedProps}
        fill={image.fill}
        width={image.width}
        height={image.height}
        ratio={resolveAspectRatio(customAspectRatioValue, aspectRatio, style)}
        styleOverrides={styleOverrides}
      />
    );
  },
  {
    older: {
      record: ImageLegacyProperties,
      rules: { fill: { from: 'fit', as: (fit: string) => fillByOlderFit.get(fit), wins: true } },
    },
    padding: 'no',
  },
);

/**
 * Converts values of the older property `fit` to values of the property `fill`. The older value "fill" distorted the
 * image, and is now called "stretch".
 */
const fillByOlderFit = new Map<string, string>([
  ['contain', 'fit'],
  ['cover', 'fill'],
  ['fill', 'stretch'],
  ['none', 'tile'],
]);

/** Returns the width divided by the height. `customRatio` is a text such as "16:9". An invalid text counts as 4:3. */
function resolveAspectRatio(
  customRatio: string | undefined,
  name: (typeof imageAspectRatio.names)[number] | undefined,
  style: ImageStyle,
): number | undefined {
  if (customRatio === undefined) return name && style[ratioStyles[name]];
  const [width = 0, height = 0, ...rest] = customRatio.split(':').map(Number);
  const isValid = width > 0 && height > 0 && rest.length === 0;
  return isValid ? width / height : style.aspectRatioRect1;
}

const ratioStyles = {
  square: 'aspectRatioSquare',
  rectangle1: 'aspectRatioRect1',
  rectangle2: 'aspectRatioRect2',
  rectangle3: 'aspectRatioRect3',
  rectangle4: 'aspectRatioRect4',
  rectangle5: 'aspectRatioRect5',
  rectangle6: 'aspectRatioRect6',
} as const;

/*
 * Builds one list of permitted names for each choice, once, as the module loads. The records in
 * `styles` call some of these lists to set their fields, and `icons.ts` derives its type of icon
 * font families from one of them. The same name can stand at different positions in different
 * lists, so a position has a meaning only within its own list.
 */
import { oneOf } from '../records/codecs';

/**
 * The values that styles and documents can use. Keep the misspelled ones, because existing documents contain them. Keep
 * the order, because some components compare the positions of two values. Call a constant to define a record field, as
 * in `axis('vertical')`. Its `names` property lists the allowed values.
 */
export const brandSize = oneOf(['xsmall', 'small', 'medium', 'large', 'xlarge'], 'PBrandSizes');
export const brandVariant = oneOf(['wordmark', 'icon', 'vertical'], 'PBrandVariant');
export const buttonIconType = oneOf(['none', 'leading', 'trailing', 'social'], 'PButtonIconType');
export const expandableState = oneOf(['collapsed', 'expanded', 'expandedWithDivider'], 'PExpandableState');
/**
 * Without 'small', 'medium' is at position 1 here, but at position 2 in `iconButtonSize` and
 * `brandSize`. A position taken from one of these lists must not be looked up in another.
 */
export const iconSize = oneOf(['tiny', 'medium', 'large', 'xlarge'], 'PIconSizes');
export const iconButtonSize = oneOf(['tiny', 'small', 'medium', 'large'], 'PIconButtonSizes');
export const iconButtonVariant = oneOf(['primary', 'secondary', 'tertiary', 'inherit'], 'PIconButtonVariant');
export const imageAspectRatio = oneOf(
  ['square', 'rectangle1', 'rectangle2', 'rectangle3', 'rectangle4', 'rectangle5', 'rectangle6'],
  'PImageAspectRatio',
);
/**
 * Not interchangeable with `boxFit`: both have 'fill', 'fitHeight', 'fitWidth' and 'scaleDown',
 * but 'fit', 'stretch' and 'tile' exist only here, and 'contain', 'cover' and 'none' only there.
 */
export const imageFill = oneOf(['fill', 'fit', 'stretch', 'tile', 'fitHeight', 'fitWidth', 'scaleDown'], 'PImageFill');
export const loadingDotsScheme = oneOf(['onDark', 'onLight'], 'PLoadingDotsScheme');
export const openContainerTransition = oneOf(['fade', 'fadeThrough'], 'POpenContainerTransitionType');
export const topNavigationSelectorPosition = oneOf(['title', 'bottom'], 'PTopNavigationSelectorPosition');
export const topNavigationSliverType = oneOf(['image', 'background'], 'PTopNavigationSliverType');

// Layout, text and gestures
export const alignment = oneOf(
  [
    'topLeft',
    'topCenter',
    'topRight',
    'centerLeft',
    'center',
    'centerRight',
    'bottomLeft',
    'bottomCenter',
    'bottomRight',
  ],
  'PAlignment',
);
/**
 * Uses start and end where `alignment` uses left and right. The order differs too: `alignment`
 * goes row by row from the top left, so that 'center' is at position 4, while this list is
 * alphabetical and has it at 3.
 */
export const alignmentDirectional = oneOf(
  ['bottomCenter', 'bottomEnd', 'bottomStart', 'center', 'centerEnd', 'centerStart', 'topCenter', 'topEnd', 'topStart'],
  'PAlignmentDirectional',
);
export const axis = oneOf(['horizontal', 'vertical'], 'PAxis');
export const boxFit = oneOf(['fill', 'contain', 'cover', 'fitWidth', 'fitHeight', 'none', 'scaleDown'], 'PBoxFit');
export const boxShape = oneOf(['rectangle', 'circle'], 'PBoxShape');
export const clip = oneOf(['none', 'hardEdge', 'antiAlias', 'antiAliasWithSaveLayer'], 'PClip');
export const collapseMode = oneOf(['parallax', 'pin', 'none'], 'PCollapseMode');
export const crossAxisAlignment = oneOf(['start', 'end', 'center', 'stretch', 'baseline'], 'PCrossAxisAlignment');
export const flexFit = oneOf(['tight', 'loose'], 'PFlexFit');
/**
 * Combines centre, end or start with docked, float or top, each with and without the prefix
 * "mini": 3 × 3 × 2 = 18 names.
 */
export const floatingActionButtonLocation = oneOf(
  [
    'centerDocked',
    'centerFloat',
    'centerTop',
    'endDocked',
    'endFloat',
    'endTop',
    'miniCenterDocked',
    'miniCenterFloat',
    'miniCenterTop',
    'miniEndDocked',
    'miniEndFloat',
    'miniEndTop',
    'miniStartDocked',
    'miniStartFloat',
    'miniStartTop',
    'startDocked',
    'startFloat',
    'startTop',
  ],
  'PFloatingActionButtonLocation',
);
export const mainAxisAlignment = oneOf(
  ['start', 'end', 'center', 'spaceBetween', 'spaceAround', 'spaceEvenly'],
  'PMainAxisAlignment',
);
export const mainAxisSize = oneOf(['min', 'max'], 'PMainAxisSize');
export const scrollBehavior = oneOf(['noGlow'], 'PScrollBehavior');
export const scrollPhysics = oneOf(
  ['bouncing', 'clamping', 'fixedExtent', 'scrollPhysics', 'never', 'always', 'bouncingWithAlways'],
  'PScrollPhysics',
);
export const stackFit = oneOf(['loose', 'expand', 'passthrough'], 'PStackFit');
export const systemUiOverlayStyle = oneOf(['light', 'dark'], 'PSystemUiOverlayStyle');
/**
 * 'left' and 'right' are fixed sides, while 'start' and 'end' depend on the text direction. Code
 * that turns one pair into the other has to know the direction.
 */
export const textAlign = oneOf(['left', 'right', 'center', 'justify', 'start', 'end'], 'PTextAlign');
export const textBaseline = oneOf(['alphabetic', 'ideographic'], 'PTextBaseline');
export const textDirection = oneOf(['rtl', 'ltr'], 'PTextDirection');
export const textOverflow = oneOf(['clip', 'fade', 'ellipsis', 'visible'], 'PTextOverflow');
export const themeMode = oneOf(
  ['light', 'dark', 'highContrast', 'monochromancy', 'deuteranomaly', 'protanomaly', 'ritanomaly'],
  'PThemeModes',
);
export const verticalDirection = oneOf(['up', 'down'], 'PVerticalDirection');
/**
 * Has the same names in the same order as `mainAxisAlignment`, but a type name of its own. A name
 * added to one list doesn't appear in the other.
 */
export const wrapAlignment = oneOf(
  ['start', 'end', 'center', 'spaceBetween', 'spaceAround', 'spaceEvenly'],
  'PWrapAlignment',
);
export const wrapCrossAlignment = oneOf(['start', 'end', 'center'], 'PWrapCrossAlignment');
/**
 * `createIconFromFile` puts these names unchanged into the URL, as in
 * `icons/MaterialIcons/add.svg`, so each must match its folder, including upper and lower case.
 * 'PavoIcons' is the exception, because its paths are part of the code.
 */
export const iconFontFamily = oneOf(
  ['MaterialCommunityIcons', 'MaterialIcons', 'FeatherIcons', 'PavoIcons'],
  'PIconFontFamily',
);
export const dismissDirection = oneOf(
  ['vertical', 'horizontal', 'endToStart', 'startToEnd', 'up', 'down', 'none'],
  'DismissDirection',
);

// Sizes and variants of components
export const size = oneOf(['small', 'medium', 'large']);
/**
 * 'large' is at position 1 here and at position 2 in `size`, because 'medium' is left out.
 */
export const smallOrLarge = oneOf(['small', 'large']);
export const smallToXlarge = oneOf(['small', 'medium', 'large', 'xlarge']);
export const onOff = oneOf(['on', 'off']);
export const lightOrDark = oneOf(['light', 'dark']);
export const leftOrRight = oneOf(['left', 'right']);
export const buttonElevation = oneOf(['flat', 'elevated']);
/**
 * Runs from the lowest quality to the highest, so a later position means a better quality.
 */
export const filterQuality = oneOf(['none', 'low', 'medium', 'high']);
export const socialIcon = oneOf([
  'apple',
  'facebook',
  'google',
  'instagram',
  'linkedin',
  'twitter',
  'messeger',
  'vimeo',
  'youtube',
  'whatsapp',
  'yahoo',
  'yelp',
]);

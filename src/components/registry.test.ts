import { expect, test } from 'vitest';
import { type ComponentWithRecord, chooseComponentAndReadNode } from '../engine/nodes/componentRegistry';
import { NodeDefinition } from '../engine/nodes/node';
import type { ReactiveValue } from '../engine/nodes/reactiveValue';
import type { JsonMap } from '../records/codecs';
import { deepEqual } from '../records/values';
import { createRegistryWithFirstPageLoaded } from './registry';

/**
 * Types in the documents of shops, including older names. None may be removed. New types are tested with their examples
 * instead.
 */
const types = words(`
  align aspectRatio center clipPath column container customQuantityAdd expanded fittedBox flexibleSpaceBar flipper
  flexible flipperAction inkWell mediaQuery positioned row qrCode sizedBox stack wrap opacity ignorePointer form
  openContainer padding productProvider productsProvider productsActionDispatcher spacer listView expansionTile
  modularPage animatedPage scaffold legacyScaffold refreshIndicator layoutBuilder safeArea overlayStyle
  sliverRefreshIndicator scrollConfiguration dateIndicatorItem weekDayItem dateIndicator weekDaySelectionBar avatar
  circleAvatar segmentedControls dimmer brand divider pageEmptyState sectionEmptyState textLink linkButton barChart
  donutChart maps fileUploader icon iconWidget tracker step trackerLabel sliverTopNavigation sliverAppBar iconButton
  chip topNavigation appBar topNavigationAction appBarAction selectPoc slider rangeSlider indicator badge tag
  badgeCategory inputText customScrollView sliverList toggle switch button flatButton outlineButton search text title
  textView navBottomBar bottomBar carousel carouselSlider table tableCell tableHeader listItem radioGroup gridView
  gridItem inputTextArea expandableSections alerts tabs tray bottomSheet loadingDots header dialog alertDialog image
  imageView imageAnimation pagination loadingSpinner circularProgress quantifier scrollableQuantifier quantity
  quantityAdd card counter gridTile tooltip skeletonLoader skeleton pageView rating barcode bottomBarFlex
  progressMeter linearProgress videoPlayer indicatorList textButton headerStore listTile checkbox calendar
  calendarLegendItem price trayDatePicker loadMore singleSelectionDropdown selectField multipleSelectionDropdown
  multipleSelectField textViewTemplate webView bottomSafeArea gestureDetector contentFragment
  topNavigationBackgroundSliver sliverStackLinkedScroll optionSelect optionSelectGroup widgetSelection
  circularProgressPavo visibilityChanged theme sideNav transformScale transformRotate transformTranslate
`);

const child = { type: 'text', parameters: { text: 'Hello' } };
const action = { type: 'navigation', url: '/cart' };

/** A value for every required property. */
const requiredValues: JsonMap = {
  ...{ text: 'Hello', title: 'Hello', label: 'Hello', description: 'Hello', message: 'Hello', tooltip: 'Hello' },
  ...{ boxText: 'Photo', buttonText: 'Browse', preposition: 'of', weekDay: 'Mo', titles: ['Hello'], widgetKey: 'a' },
  ...{
    child,
    root: child,
    content: child,
    skeleton: child,
    front: child,
    back: child,
    body: child,
    defaultPrice: child,
  },
  ...{ openChild: child, closedChild: child, children: [child], contents: [child] },
  ...{ action, event: action, onChanged: action, onRefresh: action },
  ...{ aspectRatio: 1, opacity: 1, angle: 1, range: 5, day: 3, current: 0, itemCount: 3, selectedIndex: 0 },
  ...{ url: 'https://example.com', path: 'a.png', video: 'a.mp4', data: 'abc', offset: { dx: 1, dy: 2 } },
};

/** Required properties that only one type has, or that have another type there than in `plain`. */
const requiredValuesByType: Record<string, JsonMap> = {
  circularProgressPavo: { value: 0.5 },
  expansionTile: { title: child },
  flexibleSpaceBar: { title: child },
  header: { title: child },
  maps: { center: { latitude: 4.6, longitude: -74.1 } },
  productsActionDispatcher: { enabled: child, disabled: child, update: child, pressed: child },
  productsProvider: { data: {} },
  radioGroup: { radios: [{ selectedValue: 'a', label: 'A', value: 'a' }] },
  rangeSlider: { initialValue: { start: 0, end: 1 } },
  sideNav: { body: [child] },
  step: { subtitle: 'Today' },
  table: { children: [[child]] },
  theme: { data: {} },
  tracker: { steps: [{ title: 'Packed', subtitle: 'Today' }] },
  trackerLabel: { subtitle: 'Today', size: 'small', orientation: 'horizontal' },
};

test('every component type that shops use still exists, and reads a simple document', async () => {
  const registry = createRegistryWithFirstPageLoaded();
  expect(types.filter((type) => !registry.has(type))).toEqual([]);
  const failures: Record<string, unknown> = {};
  for (const type of types) {
    await build(type, { ...requiredValues, ...requiredValuesByType[type] }, registry).catch((error) => {
      failures[type] = `${error.path}: ${error.message}`;
    });
  }
  expect(failures).toEqual({});
});

test('the padding parameters have no effect on bars, trays, page frames and components with their own padding', async () => {
  const typesWithoutPadding = words(`
    container customQuantityAdd padding productProvider productsProvider spacer modularPage animatedPage scaffold
    refreshIndicator layoutBuilder safeArea overlayStyle sliverRefreshIndicator scrollConfiguration sliverList gridItem
    alerts tabs tray bottomSheet loadingDots header dialog alertDialog image imageView imageAnimation pagination
    loadingSpinner circularProgress tooltip pageView bottomBarFlex textButton calendarLegendItem trayDatePicker
    bottomSafeArea contentFragment topNavigationBackgroundSliver sliverStackLinkedScroll visibilityChanged sideNav
    transformScale transformRotate transformTranslate
    topNavigation appBar navBottomBar bottomBar carousel carouselSlider
  `);
  const found = new Set<string>();
  for (const type of types) {
    const { padding } = await build(type, { ...requiredValues, ...requiredValuesByType[type], paddingTop: 8 });
    if (!padding) found.add(type);
  }
  expect([...found].sort()).toEqual(typesWithoutPadding.sort());
});

/** Properties of older documents. */
const olderProperties: JsonMap = {
  ...{ size: 'small', color: 'primary', backgroundColor: 'gray_200', textColor: 'white', bold: true, underline: true },
  ...{ prefixIcon: { iconName: 'add' }, subText: 'fresh', enabled: false, fontSize: 18, maxLines: 2, width: 100 },
};

const greeting = { value: 'Hello', reactivePath: 'greeting' };
const slide = { type: 'card', parameters: { child } };

test.each<[type: string, parameters: JsonMap, record: JsonMap]>([
  // Older properties and their defaults are used where there is no current property.
  ['title', { text: 'Hi' }, { fontSize: 'qx-font-size-8', color: 'qx-color-neutral-100' }],
  [
    'title',
    { text: 'Hi', size: 'h6', color: 'qx-color-neutral-0' },
    { fontSize: 'qx-font-size-1', color: 'qx-color-neutral-0' },
  ],
  [
    'textView',
    { text: 'Hi', bold: true, underline: true, decorations: [] },
    { fontWeight: 'qx-font-weight-semibold', decorations: ['underline'] },
  ],
  ['textView', { text: 'Hi', underline: true, decorations: ['lineThrough'] }, { decorations: ['lineThrough'] }],
  ['skeleton', { styleOverrides: { height: 48 } }, { styleOverrides: { height: 48, width: 200 } }],
  [
    'openContainer',
    { ...requiredValues, closedColor: 'primary' },
    { closedColor: 'qx-color-brand-primary-basis', openColor: 'qx-custom-component-surface' },
  ],
  [
    'gridView',
    { children: [], topPadding: 16, crossAxisSpacing: 4 },
    { topPadding: 'qx-space-4', stylesOverrides: { crossAxisSpacing: 4 } },
  ],
  ['customScrollView', { slivers: [child], shrinkWrap: true }, { children: [child], shrink: true }],
  ['carousel', { children: [slide] }, { haveAutoPlay: true }],
  ['carousel', { children: [child] }, { haveAutoPlay: false }],
  ['tray', { child, content: child, title: 'Pay' }, { trayType: 'fixedHeader' }],
  ['tray', { child, content: child, showCloseButton: false }, { trayType: 'static' }],
  [
    'bottomBarFlex',
    { child, backgroudColor: 'primary' },
    { styleOverrides: { backgroundColor: 'qx-color-brand-primary-basis' } },
  ],
  [
    'flatButton',
    { text: 'Pay', prefixIcon: { iconName: 'add' }, color: 'white', dropShadow: true, width: 2000, action },
    {
      iconType: 'leading',
      icon: { iconName: 'add' },
      elevation: 'elevated',
      shrinkWrapText: false,
      onTap: action,
      styleOverrides: { fontColor: 'qx-custom-white' },
    },
  ],
  [
    'dialog',
    { title: 'Pay?', description: 'Now.', actions: [{ type: 'flatButton', parameters: { text: 'Yes', action } }] },
    { primaryButtonLabel: 'Yes', primaryButtonOnPressed: action, secondaryButtonLabel: undefined },
  ],
  [
    'quantityAdd',
    {
      ...{ identifier: 'a', hType: 'b', start: 0, end: 9, checked: {} },
      add: { parameters: { text: 'Buy' } },
      update: {},
    },
    { addButtonText: 'Buy', updateButtonText: 'Update', enableBlur: true },
  ],
  // For some properties, the older value has priority.
  ['progressMeter', { progress: 0.25, percent: 80 }, { progress: 0.8 }],
  [
    'image',
    { path: 'a.png', fill: 'tile', fit: 'cover', package: 'trelliq' },
    { fill: 'fill', package: 'trelliq_core' },
  ],
  [
    'badge',
    { text: 'New', textColor: 'white', styleOverrides: { fontColor: 'qx-color-neutral-0' } },
    { styleOverrides: { fontColor: 'qx-custom-white' } },
  ],
  ['weekDaySelectionBar', { dates: [child], selectedIndex: 0, children: [] }, { children: [child] }],
  // Some older style properties only have an effect together with "styleOverrides", others only without.
  ['toggle', { formId: 'a', trackColor: 'primary' }, { styleOverrides: undefined }],
  [
    'toggle',
    { formId: 'a', trackColor: 'primary', styleOverrides: {} },
    { styleOverrides: { trackColor: 'qx-color-brand-primary-basis' } },
  ],
  ['tray', { child, content: child, height: 400, styleOverrides: {} }, { styleOverrides: { height: undefined } }],
  // If the older properties are invalid, the current ones are still used, and the other way round.
  [
    'title',
    { text: greeting, size: 'h6' },
    { text: greeting, fontSize: 'qx-font-size-1', fontWeight: 'qx-font-weight-semibold' },
  ],
  ['indicator', { semanticLabel: greeting }, { color: 'qx-color-neutral-40', styleOverrides: { diameter: 8 } }],
  [
    'card',
    { child, styleOverrides: 'none', action, backgroundColor: 'white' },
    { child, onPressed: action, elevation: 'elevation2', styleOverrides: { backgroundColor: 'qx-custom-white' } },
  ],
  // Unknown values are ignored.
  ['card', { child, backgroundColor: 'pink' }, { child, styleOverrides: undefined }],
  ['button', { text: 'Pay', size: 'huge' }, { size: 'medium' }],
  ['gridView', { children: [], physics: 'jumpy' }, { stylesOverrides: undefined }],
])('converts an older "%s": %j', async (type, parameters, record) => {
  expect((await build(type, parameters)).record).toMatchObject(record);
});

test('a property that is invalid or bound to the page’s state changes no other property', async () => {
  const registry = createRegistryWithFirstPageLoaded();
  const changes: string[] = [];
  for (const type of types) {
    const node: JsonMap = { ...olderProperties, ...requiredValues, ...requiredValuesByType[type] };
    await registry.loadIfNotLoaded(type)?.loaded;
    if (!registry.findLoaded(type)?.older) continue;
    const complete = await attempt(type, node, registry);
    if (!complete) changes.push(`${type} can't be read`);
    for (const key of Object.keys(node)) {
      const without = await attempt(type, { ...node, [key]: undefined }, registry);
      for (const changedValue of [{ odd: [true] }, { value: node[key], values: node[key], reactivePath: 'held' }]) {
        const record = await attempt(type, { ...node, [key]: changedValue }, registry);
        if (!record) continue;
        const otherKeys = Object.keys(record).filter(
          (name) => name !== key && deepEqual(complete?.[name], (without ?? complete)?.[name]),
        );
        const lost = otherKeys.filter((name) => !deepEqual(record[name], complete?.[name]));
        if (lost.length > 0) changes.push(`${type}: ${key} as ${JSON.stringify(changedValue)} changes ${lost}`);
      }
    }
  }
  expect(changes).toEqual([]);
});

test('a component can’t be read if both its current and its older properties are incomplete', async () => {
  await expect(build('title', { size: 'h1' })).rejects.toThrow('Required keys are missing: text.');
});

test.each<[type: string, parameters: JsonMap, record: JsonMap]>([
  [
    'icon',
    { icon: { iconName: 'check' }, color: 'primary', size: 24 },
    { iconName: 'check', styleOverrides: { color: 'qx-color-brand-primary-basis', size: 24 } },
  ],
  ['icon', { iconName: 'check', size: 'big', styleOverrides: { size: 16 } }, { styleOverrides: { size: 16 } }],
  ['weekDayItem', { weekDayShort: 'Mo', day: 3, hasItems: true }, { weekDay: 'Mo', dateItemHighlight: 'on' }],
  [
    'selectField',
    { children: [{ parameters: { label: 'A', value: 'a' } }] },
    { children: [{ label: 'A', value: 'a' }] },
  ],
  [
    'padding',
    {
      padding: 0,
      paddingTop: 'qx-space-4',
      paddingLeft: 8,
      paddingRight: 85,
      paddingBottom: { value: 16, reactivePath: {} },
    },
    {
      padding: undefined,
      paddingTop: 'qx-space-4',
      paddingLeft: 'qx-space-2',
      paddingRight: undefined,
      paddingBottom: 'qx-space-4',
    },
  ],
  [
    'tracker',
    {
      size: 'small',
      orientation: 'horizontal',
      steps: [
        { key: 'a', title: 'Packed', subtitle: '' },
        { type: 'step', parameters: { title: 'Sent', index: 7 } },
      ],
    },
    {
      steps: [
        { type: 'step', key: 'a', parameters: { title: 'Packed', size: 'small', index: 1, isLastStep: false } },
        { type: 'step', parameters: { title: 'Sent', size: 'small', index: 7, isLastStep: true } },
      ],
      horizontalWidget: [{ type: 'trackerLabel', key: 'a' }, { type: 'trackerLabel' }],
    },
  ],
])('normalizes the properties of "%s": %j', async (type, parameters, record) => {
  expect((await build(type, parameters)).record).toMatchObject(record);
});

test.each<[type: string, parameters: JsonMap, drawnAs: string, record: JsonMap]>([
  [
    'flatButton',
    { circle: 'true', icon: { iconName: 'add' }, variant: 'tertiary' },
    'iconButton',
    { variant: 'primary' },
  ],
  ['outlineButton', { circle: true }, 'iconButton', { variant: 'secondary' }],
  [
    'inputText',
    { action: { type: 'search' }, placeHolder: 'Find', enabled: false, paddingTop: 8 },
    'search',
    { hintText: 'Find', disabled: true, onSubmitted: { type: 'search' } },
  ],
  [
    'inputText',
    { maxLines: 3, enabled: false, placeHolder: 'Tell us' },
    'inputTextArea',
    { disabled: true, placeholder: 'Tell us' },
  ],
  ['inputText', { keyboardType: { value: 'multiline', reactivePath: 'kind' } }, 'inputTextArea', {}],
  ['inputText', { maxLines: 3, obscure: true }, 'inputText', { size: 'medium' }],
])('a "%s" %j is drawn as "%s"', async (type, parameters, drawnAs, expected) => {
  const document = structuredClone(parameters);
  const registry = createRegistryWithFirstPageLoaded();
  const { component, record, padding } = await build(type, parameters, registry);
  expect(component).toBe(registry.findLoaded(drawnAs));
  expect(record).toMatchObject(expected);
  expect(padding).toBeUndefined();
  expect(parameters).toEqual(document);
});

test('a text area made from a text field is disabled by the same state', async () => {
  const { record } = await build('inputText', { maxLines: 2, enabled: { value: true, reactivePath: 'open' } });
  const disabled = (record as unknown as JsonMap).disabled as ReactiveValue<boolean>;
  expect([disabled.value, disabled.reactivePath, disabled.convert(false)]).toEqual([false, 'open', true]);
});

test('a form is read from the whole node, not only from its parameters', async () => {
  const { record } = await build('form', { children: [child] });
  expect(record.parameters).toEqual({ children: [child] });
});

async function build(
  type: string,
  parameters: JsonMap,
  registry = createRegistryWithFirstPageLoaded(),
): Promise<ComponentWithRecord<unknown>> {
  await registry.loadIfNotLoaded(type)?.loaded;
  return chooseComponentAndReadNode(
    registry,
    NodeDefinition.read({ type, parameters }),
    [],
    () => {},
  ) as ComponentWithRecord<unknown>;
}

async function attempt(
  type: string,
  parameters: JsonMap,
  registry: ReturnType<typeof createRegistryWithFirstPageLoaded>,
) {
  const built = await build(type, parameters, registry).catch(() => undefined);
  return built?.record as unknown as JsonMap | undefined;
}

function words(text: string): string[] {
  return text.match(/\w+/g) ?? [];
}

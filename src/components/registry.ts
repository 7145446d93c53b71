import { ComponentRegistry, type DrawnComponent } from '../engine/nodes/registry';
import { buttonsComponents } from './buttons/components';
import { cardsComponents } from './cards/components';
import { pageEmptyState } from './data/pageEmptyState';
import { layoutComponents } from './layout/components';
import { loadingSpinner } from './loading/loadingSpinner';
import { picturesComponents } from './pictures/components';
import { textComponents } from './text/components';
import { wrappersComponents } from './wrappers/components';

/** Every component type of page documents. Those of a shop's first page are there at once, the others when needed. */
export function createRegistry(): ComponentRegistry<DrawnComponent> {
  return new ComponentRegistry<DrawnComponent>()
    .add(layoutComponents)
    .add(textComponents)
    .add(buttonsComponents)
    .add(picturesComponents)
    .add(cardsComponents)
    .add(wrappersComponents)
    .add(standIns)
    .addLater(scrolling, async () => (await import('./scrolling/components')).scrollingComponents)
    .addLater(frames, async () => (await import('./frames/components')).framesComponents)
    .addLater(navigation, async () => (await import('./navigation/components')).navigationComponents)
    .addLater(quantity, async () => (await import('./quantity/components')).quantityComponents)
    .addLater(choices, async () => (await import('./choices/components')).choicesComponents)
    .addLater(fields, async () => (await import('./fields/components')).fieldsComponents)
    .addLater(dates, async () => (await import('./dates/components')).datesComponents)
    .addLater(overlays, async () => (await import('./overlays/components')).overlaysComponents)
    .addLater(loading, async () => (await import('./loading/components')).loadingComponents)
    .addLater(data, async () => (await import('./data/components')).dataComponents)
    .addLater(cards, async () => (await import('./cards/laterComponents')).laterCardsComponents)
    .addLater(media, async () => (await import('./pictures/laterComponents')).laterPicturesComponents)
    .addLater(wrappers, async () => (await import('./wrappers/laterComponents')).laterWrappersComponents)
    .addLater(['theme'], async () => ({ theme: (await import('./wrappers/theme')).theme }))
    .addLater(['maps'], async () => (await import('./maps/components')).mapsComponents)
    .addLater(['webView'], async () => (await import('./web/components')).webComponents);
}

/** They are shown while a page is late or when it can't come, so they must not come late themselves. */
const standIns = { loadingSpinner, circularProgress: loadingSpinner, pageEmptyState };

const scrolling = words(`
  listView expansionTile refreshIndicator sliverRefreshIndicator scrollConfiguration customScrollView sliverList
  gridView gridItem expandableSections pageView topNavigationBackgroundSliver sliverStackLinkedScroll carousel
  carouselSlider
`);

const frames = words(`modularPage animatedPage scaffold legacyScaffold`);

const navigation = words(`
  flexibleSpaceBar sliverTopNavigation sliverAppBar topNavigation appBar topNavigationAction appBarAction indicator
  navBottomBar bottomBar tabs pagination bottomBarFlex indicatorList sideNav
`);

const quantity = words(`
  productProvider productsProvider productsActionDispatcher customQuantityAdd quantifier scrollableQuantifier quantity
  quantityAdd price
`);

const choices = words(`
  segmentedControls chip selectPoc slider rangeSlider toggle switch radioGroup rating checkbox singleSelectionDropdown
  selectField multipleSelectionDropdown multipleSelectField optionSelect optionSelectGroup
`);

const fields = words(`inputText search inputTextArea`);

const dates = words(`
  dateIndicatorItem weekDayItem dateIndicator weekDaySelectionBar calendar calendarLegendItem trayDatePicker
`);

const overlays = words(`dimmer alerts tray bottomSheet dialog alertDialog tooltip`);

const loading = words(`
  loadingDots skeletonLoader skeleton progressMeter linearProgress loadMore
  circularProgressPavo
`);

const data = words(`
  sectionEmptyState barChart donutChart tracker step trackerLabel badge tag badgeCategory table
  tableCell tableHeader counter
`);

const cards = words(`listItem header gridTile headerStore listTile`);

const media = words(`qrCode avatar circleAvatar fileUploader barcode videoPlayer`);

const wrappers = words(`flipper flipperAction form openContainer widgetSelection`);

function words(text: string): readonly string[] {
  return text.trim().split(/\s+/);
}

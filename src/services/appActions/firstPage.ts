import { parameter } from '../../engine/actions/parameters';
import { emptyResult } from '../../engine/actions/response';
import { isMap, required, text } from '../../records/kinds';
import { record } from '../../records/record';
import { action, formAction, next, others } from '../actions/action';
import { fetchOrReload, loadPage, reloadPage, updatePageParameters } from '../actions/loading';

/** What every start needs, and what must answer a tap at once. It comes with the app's first script. */
export const actions = {
  /** Shows the page of a route in the place of this one. */
  'action:load_page': formAction(
    {
      /** The page's route. */
      path: required(parameter.text()),
      /** The page is asked for with them. */
      '*': others(),
    },
    ({ path, '*': own }, app) => loadPage(path, own, app),
  ),

  /** Loads the page again, past what the app has kept of it. */
  'action:reload_page': action({}, (_, app, { page }) => reloadPage(page, app)),

  /** Asks the backend for something, whose answer counts as for any request, or loads the page again. */
  'action:fetch_or_reload': formAction(next, (_, app, request) => fetchOrReload(request, app)),

  /** Gives the page other parameters, and asks for it with them. */
  'action:update_page_parameters': formAction(next, (_, app, request) => updatePageParameters(request, app)),

  /** Shows a page that the action brings along. */
  'action:update_page_content': action(
    {
      /** The page's document, or a whole answer of the backend with page and theme. What holds neither changes nothing. */
      page_content: required(parameter.map()),
    },
    async ({ page_content: document }) => {
      const isAnswer = Object.hasOwn(document, 'render') || Object.hasOwn(document, 'action');
      const render = isAnswer ? [document.render].flat()[0] : document;
      const { themeMode, themeType: themeName } = ContentTheme.read(document.action ?? {});
      return { ...emptyResult, render: isMap(render) ? render : undefined, themeMode, themeName };
    },
  ),

  /** Goes back to the page before this one. */
  'action:close_page': action({}, async (_, { navigation }, { page }) => {
    navigation.backFrom(page);
  }),

  /** Closes what lies over the page: dialogs, trays, menus. */
  'Galvor:popScreen': action({}, async (_, { navigation }) => {
    navigation.closeOverlays();
  }),
};

const ContentTheme = record('ContentTheme', { themeMode: text(), themeType: text() });

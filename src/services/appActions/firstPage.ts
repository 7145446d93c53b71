import { parameter } from '../../engine/actions/parameters';
import { emptyResult } from '../../engine/actions/response';
import { isMap, required, text } from '../../records/codecs';
import { record } from '../../records/record';
import { appAction, followingRequest, otherParameters } from '../actions/appAction';
import {
  callUrlOrReloadPage,
  loadPageOrErrorPage,
  reloadPage,
  reloadWithNewParametersOrUndo,
} from '../actions/loadPage';

/**
 * Actions that the first page needs, or that must respond to a tap immediately. They are part of the app's first
 * script.
 */
export const actions = {
  /** Replaces the content of the current page with the page of another route. */
  'action:load_page': appAction(
    {
      /** The route of the page to load. */
      path: required(parameter.text()),
      /** All other parameters are sent with the request for the page. */
      '*': otherParameters(),
    },
    ({ path, '*': pageParameters }, app) => loadPageOrErrorPage(path, pageParameters, app),
    { receivesForm: true },
  ),

  /** Reloads the page from the backend, without using the cache. */
  'action:reload_page': appAction({}, (_, app, { page }) => reloadPage(page, app)),

  /** Sends a request to the backend. Without a `url`, it reloads the page. */
  'action:fetch_or_reload': appAction(followingRequest, (_, app, request) => callUrlOrReloadPage(request, app), {
    receivesForm: true,
  }),

  /** Changes the page's parameters and reloads the page. Use this action to filter or sort a list. */
  'action:update_page_parameters': appAction(
    followingRequest,
    (_, app, request) => reloadWithNewParametersOrUndo(request, app),
    { receivesForm: true },
  ),

  /** Replaces the page with a document that is part of the action. No request is sent. */
  'action:update_page_content': appAction(
    {
      /**
       * The document of the page as a JSON string, or a whole response with `render` and `action`. If it contains
       * neither a page nor a theme, nothing changes.
       */
      page_content: required(parameter.map()),
    },
    async ({ page_content: document }) => {
      const isWholeResponse = Object.hasOwn(document, 'render') || Object.hasOwn(document, 'action');
      const render = isWholeResponse ? [document.render].flat()[0] : document;
      const { themeMode, themeType: themeName } = ContentTheme.read(document.action ?? {});
      return { ...emptyResult, render: isMap(render) ? render : undefined, themeMode, themeName };
    },
  ),

  /** Closes the page and returns to the previous one. */
  'action:close_page': appAction({}, async (_, { navigation }, { page }) => {
    navigation.goBackOrCloseLowerPage(page);
  }),

  /** Closes all dialogs, trays and menus on top of the page. */
  'Galvor:popScreen': appAction({}, async (_, { navigation }) => {
    navigation.closeOverlays();
  }),
};

const ContentTheme = record('ContentTheme', { themeMode: text(), themeType: text() });

import type { iconFontFamily } from './enumerations';

export type IconFontFamily = (typeof iconFontFamily.names)[number];

/** A picture file that a component draws as a mask, so that it takes the colour of the text around it. */
export interface Icon {
  readonly url: string;
  /** Where the icon is in a file that has many below each other, as a part of the way down. */
  readonly place?: string | undefined;
}

/**
 * The icon of this name, or nothing when there is none. Only our own family's names are known here: the other families
 * are long, and a name that they lack leads to a missing file (`whenMissing`).
 */
export function iconFor(name: string, family: IconFontFamily = 'PavoIcons'): Icon | undefined {
  if (family === 'PavoIcons') return ownIcon(pavoIcons.indexOf(name));
  return /^[a-z0-9_]+$/.test(name) ? iconFile(family, name) : undefined;
}

/** The icon that has this code point in its family's font. */
export function iconByCode(code: number, family: IconFontFamily): Icon | undefined {
  return family === 'PavoIcons' ? ownIcon(code - firstPavoCode) : iconFile(family, `u-${code.toString(16)}`);
}

/** Calls back when an icon's file can't be had. */
export function whenMissing(url: string, tell: () => void): () => void {
  const drawing = new Image();
  drawing.onerror = tell;
  // As style sheets ask for a mask, so that both share one request.
  drawing.crossOrigin = 'anonymous';
  drawing.src = url;
  return () => {
    drawing.onerror = null;
  };
}

function ownIcon(index: number): Icon | undefined {
  if (!pavoIcons[index]) return undefined;
  return { ...iconFile('PavoIcons', allPavoIcons), place: `${(100 * index) / (pavoIcons.length - 1)}%` };
}

function iconFile(family: IconFontFamily, file: string): Icon {
  return { url: `${import.meta.env.BASE_URL}icons/${family}/${file}.svg` };
}

const firstPavoCode = 0xf101;

/** In the order of their code points. */
export const pavoIcons = `
alarm_clock alert_circle alert_octagon alert_triangle apple archive arrow_down arrow_left arrow_left_circle
arrow_right arrow_right_circle arrow_up arrow_up_right at_sign award back bar_chart bar_chart_2 barcode battery
beer bell bell_off bike book book_open bookmark box briefcase building calendar camera camera_off car check
check_circle check_square checkmark checkmark_2 chevron_down chevron_left chevron_right chevron_up chevrons_down
chevrons_left chevrons_right chevrons_up circle clipboard clock close cloud cloud_off coffee coins compass
cookie copy credit_card crosshair cup_soda delete dollar_sign download droplet edit edit_2 edit_3 external_link
eye eye_off file file_text filter fingerprint flag flame folder gift globe grid headphones heart help_circle
home ice_cream image info key layers leaf life_buoy link link_2 list loader lock log_in log_out mail map map_pin
maximize maximize_2 menu message_circle message_square mic milk minimize minimize_2 minus minus_circle
minus_square moon more_horizontal more_vertical navigation navigation_2 package pause pause_circle percent phone
phone_call pie_chart play play_circle plus plus_circle plus_square power qr_code receipt recycle refresh_ccw
refresh_cw rotate_ccw rotate_cw save scan search send settings share share_2 shield shield_off shopping_bag
shopping_basket shopping_cart sliders smartphone smile snowflake sparkles square star stop_circle store sun tag
target thumbs_down thumbs_up ticket timer trash trash_2 trending_down trending_up trophy truck unlock upload
user user_check user_minus user_plus user_x users utensils video volume_2 volume_x wallet wifi wifi_off wine x
x_circle x_octagon x_square zap zap_off zoom_in zoom_out
`
  .trim()
  .split(/\s+/);

/**
 * The file that has them all. To the browser each file would be a document of its own, which it reads before the first
 * frame. The name tells how many there are: a phone that has kept the file of another build would show the wrong ones.
 */
export const allPavoIcons = `all-${pavoIcons.length}`;

/**
 * The names of the app's own icons, in the order of their code points. `pavoIcons.ts?lines` exports their SVG paths.
 */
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

/*
 * Finds one of the app's own texts in the stored language. The language tag is turned into a key
 * of the translation table, which is tried with its region, then without it, and then gives way to
 * English. The position of a name in the list of names is also the position of its text in each
 * translation, so the two orders have to stay equal.
 */
import type { KeyValueStore } from '../../platform/keyValueStore';
import { storedLocale } from '../../platform/settings';

/**
 * A new name needs a text at the same position in the English tuple and in each translation. The
 * tuple type checks the number of texts, but not their order.
 */
const names = ['dismiss', 'offlineMessageTitle', 'offlineMessageDescription', 'offlineRetryButton'] as const;
type TextName = (typeof names)[number];

/** One of the app's own texts in the shopper's language, or in English as long as nobody has translated it. */
export function ownText(name: TextName, store: KeyValueStore): string {
  // The default only replaces a language that is undefined.
  const { language = 'en' } = storedLocale(store);
  // Language tags have hyphens but the table's keys have underscores: "pt-BR" becomes "pt_BR".
  const locale = language.replaceAll('-', '_');
  // "es-MX" has no entry as "es_MX", so the part from the first underscore on is cut off and "es"
  // is found. "de" isn't in the table in either form and gets English.
  const texts = translations[locale] ?? translations[locale.replace(/_.*/, '')] ?? english;
  return texts[names.indexOf(name)] ?? '';
}

/** The texts in the order of their names. */
type Translation = readonly [string, string, string, string];

const english: Translation = [
  'Dismiss',
  'No internet connection',
  'Please check your data connection and try again.',
  'Try again',
];

const translations: Readonly<Record<string, Translation | undefined>> = {
  am: ['አሰናብት', 'የበይነመረብ ግንኙነት የለም', 'እባክዎ የውሂብ ግንኙነትዎን ይፈትሹትና እንደገና ይሞክሩ።', 'እንደገና ሞክር'],
  ar: ['رفض', 'لا يتوفّر اتصال بالإنترنت.', 'يُرجى التحقق من اتصال البيانات وإعادة المحاولة.', 'إعادة المحاولة'],
  as: ['অগ্ৰাহ্য কৰক', 'ইণ্টাৰনেট সংযোগ নাই', 'আপোনাৰ নেটৱৰ্ক সংযোগ পৰীক্ষা কৰি আকৌ চেষ্টা কৰক।', 'পুনৰ চেষ্টা কৰক'],
  az: [
    'Kənarlaşdırın',
    'İnternet bağlantısı yoxdur',
    'İnternet bağlantınızı yoxlayın və yenidən sınayın.',
    'Təkrar sınayın',
  ],
  be: [
    'Адхіліць',
    'Няма падключэння да інтэрнэту',
    'Праверце злучэнне для перадачы даных і паўтарыце спробу.',
    'Паўтарыць',
  ],
  es: ['Cerrar', 'No hay conexión a Internet', 'Revisa tu conexión de datos y vuelve a intentarlo.', 'Reintentar'],
  es_US: [
    'Descartar',
    'Sin conexión a Internet',
    'Comprueba tu conexión de datos y vuelve a intentarlo.',
    'Reintentar',
  ],
  fr: ['Ignorer', 'Aucune connexion Internet', 'Veuillez vérifier votre connexion et réessayer.', 'Réessayer'],
  fr_CA: [
    'Fermer',
    'Aucune connexion Internet',
    'Veuillez vérifier vos données de connexion et réessayer.',
    'Réessayer',
  ],
  pt: ['Dispensar', 'Sem conexão de Internet', 'Verifique sua conexão de dados e tente novamente.', 'Tentar novamente'],
  pt_BR: [
    'Dispensar',
    'Sem conexão de Internet',
    'Verifique sua conexão de dados e tente novamente.',
    'Tentar novamente',
  ],
  pt_PT: [
    'Ignorar',
    'Sem ligação à Internet',
    'Verifique a sua ligação de dados e tente novamente.',
    'Tentar novamente',
  ],
  zh: ['关闭', '未连接到互联网', '请检查您的数据连接，然后重试。', '重试'],
  zh_CN: ['关闭', '未连接到互联网', '请检查您的数据连接，然后重试。', '重试'],
  zh_HK: ['關閉', '沒有互聯網連線', '請檢查您的數據連線，然後再試一次。', '重試'],
  zh_TW: ['關閉', '沒有網際網路連線', '請檢查你的數據連線，然後再試一次。', '再試一次'],
};

import { dayjs } from '../utils/time/dates';

/** What dates need to know of each language, loaded when the language is chosen. */
const LANGUAGES: Record<string, () => Promise<{ default: ILocale }>> = {
  ar: () => import('dayjs/locale/ar'),
  bg: () => import('dayjs/locale/bg'),
  ca: () => import('dayjs/locale/ca'),
  cs: () => import('dayjs/locale/cs'),
  da: () => import('dayjs/locale/da'),
  de: () => import('dayjs/locale/de'),
  'de-du': () => import('dayjs/locale/de'),
  el: () => import('dayjs/locale/el'),
  en: () => import('dayjs/locale/en'),
  'en-us': () => import('dayjs/locale/en'),
  es: () => import('dayjs/locale/es'),
  'es-mx': () => import('dayjs/locale/es-mx'),
  eu: () => import('dayjs/locale/eu'),
  fa: () => import('dayjs/locale/fa'),
  fi: () => import('dayjs/locale/fi'),
  fr: () => import('dayjs/locale/fr'),
  he: () => import('dayjs/locale/he'),
  hi: () => import('dayjs/locale/hi'),
  hr: () => import('dayjs/locale/hr'),
  hu: () => import('dayjs/locale/hu'),
  id: () => import('dayjs/locale/id'),
  it: () => import('dayjs/locale/it'),
  ja: () => import('dayjs/locale/ja'),
  km: () => import('dayjs/locale/km'),
  kn: () => import('dayjs/locale/kn'),
  ko: () => import('dayjs/locale/ko'),
  lt: () => import('dayjs/locale/lt'),
  lv: () => import('dayjs/locale/lv'),
  mr: () => import('dayjs/locale/mr'),
  nl: () => import('dayjs/locale/nl'),
  no: () => import('dayjs/locale/nb'),
  pl: () => import('dayjs/locale/pl'),
  pt: () => import('dayjs/locale/pt'),
  'pt-br': () => import('dayjs/locale/pt-br'),
  ro: () => import('dayjs/locale/ro'),
  ru: () => import('dayjs/locale/ru'),
  sl: () => import('dayjs/locale/sl'),
  'sr-cr': () => import('dayjs/locale/sr-cyrl'),
  'sr-lt': () => import('dayjs/locale/sr'),
  sv: () => import('dayjs/locale/sv'),
  tg: () => import('dayjs/locale/tg'),
  tr: () => import('dayjs/locale/tr'),
  uk: () => import('dayjs/locale/uk'),
  vi: () => import('dayjs/locale/vi'),
  'zh-cn': () => import('dayjs/locale/zh-cn'),
  'zh-tw': () => import('dayjs/locale/zh-tw'),
};

/** Gives a function that writes dates in the language from then on, or in English when nothing is known of it. */
export async function loadDateLanguage(lang: string): Promise<() => void> {
  const language = await LANGUAGES[lang]?.().catch(() => undefined);

  return () => dayjs.locale(language?.default ?? 'en');
}

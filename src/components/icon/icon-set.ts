import { ellipsisVertical, home, menu, search } from 'ionicons/icons';

/**
 * Old names of the framework's icons, which sites still use in the templates of their plugins. Each also applies to its
 * "-outline" variant.
 */
const OLD_NAMES: Record<string, string> = {
  appstore: 'logo-apple-appstore',
  'arrow-dropdown': 'caret-down',
  'arrow-dropdown-circle': 'caret-down-circle',
  'arrow-dropleft': 'caret-back',
  'arrow-dropleft-circle': 'caret-back-circle',
  'arrow-dropright': 'caret-forward',
  'arrow-dropright-circle': 'caret-forward-circle',
  'arrow-dropup': 'caret-up',
  'arrow-dropup-circle': 'caret-up-circle',
  'arrow-round-back': 'arrow-back',
  'arrow-round-down': 'arrow-down',
  'arrow-round-forward': 'arrow-forward',
  'arrow-round-up': 'arrow-up',
  bowtie: 'shirt',
  chatboxes: 'chatbubbles',
  clock: 'time',
  'closed-captioning': 'logo-closed-captioning',
  contact: 'person-circle',
  contacts: 'people-circle',
  'done-all': 'checkmark-done',
  fastforward: 'play-forward',
  filing: 'file-tray-full',
  'game-controller-a': 'game-controller',
  'game-controller-b': 'game-controller',
  hand: 'hand-left',
  'heart-empty': 'heart-outline',
  ionic: 'logo-ionic',
  ionitron: 'logo-ionitron',
  jet: 'airplane',
  'list-box': 'list',
  lock: 'lock-closed',
  'logo-game-controller-a': 'game-controller',
  'logo-game-controller-b': 'game-controller',
  'logo-googleplus': 'logo-google',
  microphone: 'mic',
  more: 'ellipsis-vertical',
  'no-smoking': 'logo-no-smoking',
  outlet: 'power',
  paper: 'newspaper',
  photos: 'images',
  pie: 'pie-chart',
  plane: 'airplane',
  'qr-scanner': 'scan',
  quote: 'chatbox-ellipses',
  redo: 'arrow-redo',
  reorder: 'reorder-three',
  'return-left': 'return-down-back',
  'return-right': 'return-down-forward',
  'reverse-camera': 'camera-reverse',
  rewind: 'play-back',
  'share-alt': 'share-social',
  'skip-backward': 'play-skip-back',
  'skip-forward': 'play-skip-forward',
  stats: 'stats-chart',
  swap: 'swap-horizontal',
  switch: 'toggle',
  undo: 'arrow-undo',
  unlock: 'lock-open',
  'volume-down': 'volume-low',
  'volume-up': 'volume-high',
};

/** These icons are shown at every start, before files could be loaded. */
const FIRST_ICONS: [name: string, address: string][] = [
  ['ellipsis-vertical', ellipsisVertical],
  ['home', home],
  ['menu', menu],
  ['search', search],
];

/** Returns the address of every icon among the app's own files. */
class IconAddresses extends Map<string, string> {
  override get(name: string): string {
    return super.get(name) ?? iconAddress(name);
  }
}

export function iconAddress(name: string): string {
  if (name.startsWith('fa-')) {
    // The icon font draws these on an empty element.
    return 'data:image/svg+xml;utf8,<svg></svg>';
  }

  const plain = name.replace(/^(?:ios|md)-/, '');
  const [, base, outline = ''] = /^(.*?)(-outline)?$/.exec(plain)!;

  return `assets/icons/${OLD_NAMES[base] ? OLD_NAMES[base] + outline : plain}.svg`;
}

/** Call it before the first icon is shown: the framework reads its table of icons only once. */
export function useOwnIcons(): void {
  (window as { Ionicons?: { map: Map<string, string> } }).Ionicons = { map: new IconAddresses(FIRST_ICONS) };
}

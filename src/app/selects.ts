import { escapeHTML } from '@providers/utils/text/escape';

const SELECT = 'ion-select';
const WIDE_WINDOW = '(min-width: 768px)';

interface SelectElement extends HTMLElement {
  interface: string;
  isExpanded: boolean;
  disabled: boolean;
  open(event?: Event): Promise<HTMLElement & { dismiss(): Promise<boolean> }>;
  getText(isMarkup?: boolean): string;
  wrapSelectTextNodes(html: string): string;
}

/** Changes what the framework's fields for a choice do, for the whole app. Call it before the first of them is on screen. */
export function adaptSelects(): void {
  const known = customElements.get(SELECT);
  if (known) {
    adapt(known.prototype);

    return;
  }
  const { define } = customElements;
  customElements.define = function (name, element, options) {
    if (name === SELECT) {
      adapt(element.prototype);
    }
    define.call(this, name, element, options);
  };
}

function adapt(select: SelectElement): void {
  showChoicesAsWritten(select);
  openBesideFields(select);
}

/**
 * Where dialogs may show markup, the framework also takes the text of the chosen option for some, and would run what stands in
 * it. Options are names that other people and sites have given: they are shown as they were written.
 */
function showChoicesAsWritten(select: SelectElement): void {
  const { getText } = select;
  select.getText = function () {
    return getText.call(this);
  };
  select.wrapSelectTextNodes = escapeHTML;
}

/** A sheet of choices rises from the lower edge. In a wide window that is far from its field, so the choices open beside it. */
function openBesideFields(select: SelectElement): void {
  const { open } = select;
  select.open = async function (event) {
    const isSheet = this.interface === 'action-sheet';
    if (!event || !isSheet || this.disabled || this.isExpanded || !matchMedia(WIDE_WINDOW).matches) {
      return open.call(this, event);
    }
    this.interface = 'popover';
    const listeners = new AbortController();
    const closed = (): void => {
      this.interface = 'action-sheet';
      listeners.abort();
    };
    this.addEventListener('ionDismiss', closed, { once: true });
    const popover = await open.call(this, event);
    // The framework leaves the focus on the popover itself, where the arrow keys choose nothing.
    const choice =
      popover.querySelector<HTMLElement>('.item-radio-checked ion-radio') ??
      popover.querySelector<HTMLElement>('ion-radio:not(.radio-disabled)');
    choice?.focus();
    // The field has moved when a tablet was turned. Only the height changes when its keyboard goes, as it does by this very tap.
    const { innerWidth } = window;
    addEventListener('resize', () => innerWidth !== window.innerWidth && void popover.dismiss(), listeners);

    return popover;
  };
}

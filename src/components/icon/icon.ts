import {
  Component,
  ElementRef,
  Input,
  OnChanges,
  OnDestroy,
  SimpleChanges,
  ViewEncapsulation,
  inject,
} from '@angular/core';
import { Config } from '@ionic/angular/config';
import { defineCustomElement as defineFrameworkIcon } from 'ionicons/components/ion-icon.js';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import { loadIconFont } from '@providers/utils/dom/icon-font';

/**
 * The element that templates contain. It is invisible: its icon is a sibling after it. Angular moves the elements of
 * templates, so the icon follows this element.
 */
class IconPlaceElement extends HTMLElement {
  static readonly observedAttributes = ['hidden'];

  icon?: HTMLElement;
  private isTapped = false;

  attributeChangedCallback(): void {
    this.icon?.toggleAttribute('hidden', this.hidden);
  }

  /** Only the visible icon gets clicks. They are passed on if there is a listener. */
  override addEventListener(...args: Parameters<HTMLElement['addEventListener']>): void {
    super.addEventListener(...args);
    this.isTapped ||= args[0] === 'click';
  }

  passOn(tap: Event): void {
    if (this.isTapped) {
      tap.stopPropagation();
      this.click();
    }
  }

  connectedCallback(): void {
    this.placeIcon();
  }

  disconnectedCallback(): void {
    this.icon?.remove();
  }

  placeIcon(): void {
    // The icon is placed after this element, because Angular inserts other elements directly before this one.
    if (this.icon && this.parentNode && this.nextSibling !== this.icon) {
      this.after(this.icon);
    }
  }
}

if (!customElements.get('core-icon')) {
  customElements.define('core-icon', IconPlaceElement);
}
defineFrameworkIcon();

/**
 * Icons that point in the direction of writing. The framework itself flips those with "arrow" or "chevron" in their
 * names.
 */
const TURNING =
  /^(?:backspace|caret-(?:back|forward)|enter|exit|log-(?:in|out)|return-.*|send)\b|^fa-(?:(?:angle|angle-double|arrow|arrow-circle|caret|chevron|chevron-circle|long-arrow)-(?:left|right)|indent|list-.*|outdent|reply|reply-all|share|sign-in|sign-out)$/;

/** An icon: of the icon font if its name begins with "fa-", otherwise of the framework's set. */
@Component({
  selector: 'core-icon',
  template: '',
  styleUrl: './icon.scss',
  // The icon is outside this component, so its styles can't be scoped.
  encapsulation: ViewEncapsulation.None,
})
export class CoreIconComponent implements OnChanges, OnDestroy {
  /** A name that begins with "fa-" is from the icon font, any other from the framework's set. */
  @Input() name?: string;
  /** Colour name, for icons of the icon font. */
  @Input() color?: string;
  @Input({ transform: isTrueOrOne }) slash = false;
  @Input() isActive?: boolean;
  @Input() md?: string;
  @Input() ios?: string;
  @Input('fixed-width') fixedWidth?: string | boolean;
  /** Accessible name. Without one, the icon is hidden from screen readers. */
  @Input('label') ariaLabel?: string;

  private readonly element: IconPlaceElement = inject(ElementRef).nativeElement;
  private readonly config = inject(Config);

  ngOnChanges(changes: SimpleChanges<CoreIconComponent>): void {
    if (changes.name && this.name) {
      this.element.icon?.remove();
      this.element.icon = this.createIcon(this.name);
      this.element.placeIcon();
    }
  }

  ngOnDestroy(): void {
    this.element.icon?.remove();
    this.element.icon = undefined;
  }

  private createIcon(name: string): HTMLElement {
    const icon = document.createElement('ion-icon');
    icon.addEventListener('click', tap => this.element.passOn(tap));

    icon.classList.add('icon', ...(name.startsWith('fa-') ? this.fontClasses(name) : this.setClasses(name)));
    if (!name.startsWith('fa-')) {
      icon.setAttribute('name', name);
    }
    if (this.ariaLabel) {
      icon.setAttribute('aria-label', this.ariaLabel);
      icon.title = this.ariaLabel;
    } else {
      icon.setAttribute('aria-hidden', 'true');
      icon.setAttribute('role', 'presentation');
    }
    for (const attribute of this.element.attributes) {
      if (attribute.name === 'class') {
        icon.classList.add(...this.element.classList);
      } else if (attribute.name !== 'color') {
        // The framework would also apply this colour to its own icons.
        icon.setAttribute(attribute.name, attribute.value);
      }
    }
    icon.classList.toggle('icon-slash', this.slash);
    icon.classList.toggle('icon-turns', TURNING.test(name));

    return icon;
  }

  private fontClasses(name: string): string[] {
    loadIconFont();

    return [
      'fa',
      name,
      ...(isSet(this.fixedWidth) ? ['fa-fw'] : []),
      ...(this.color ? [`fa-${this.color}`] : []),
    ];
  }

  private setClasses(name: string): string[] {
    const mode = this.config.get('mode', 'md');

    return [`icon-${mode}`, `ion-${mode}-${name}`];
  }
}

/** Whether a flag is on. An attribute without a value counts as on. */
function isSet(flag: string | boolean | undefined): boolean {
  return typeof flag === 'string' ? ['true', 'on', ''].includes(flag.trim().toLowerCase()) : !!flag;
}

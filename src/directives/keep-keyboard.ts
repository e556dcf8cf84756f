import { AfterViewInit, Directive, ElementRef, Input, OnDestroy, inject } from '@angular/core';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** Milliseconds after losing the focus in which a field can get it back. */
const FOCUS_TIME = 200;

/** Returns the focus, and so the keyboard, to a field after a tap on its button. */
@Directive({ selector: '[core-keep-keyboard]' })
export class CoreKeepKeyboardDirective implements AfterViewInit, OnDestroy {
  /** On a field: selector of its button. On a button: selector of its field. */
  @Input('core-keep-keyboard') selector = '';
  @Input({ transform: isTrueOrOne }) inButton = false;

  /** Milliseconds. */
  lastFocusOut = 0;

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly listeners = new AbortController();

  ngAfterViewInit(): void {
    const page = this.element.closest('.ion-page') ?? document;
    const other = page.querySelector<HTMLElement>(this.selector);
    if (!other) {
      return;
    }

    const [field, button] = this.inButton ? [other, this.element] : [this.element, other];
    const { signal } = this.listeners;
    field.addEventListener('focusout', () => this.focusOut(), { signal });
    button.addEventListener('click', () => this.keepFocus(field), { signal });
  }

  ngOnDestroy(): void {
    this.listeners.abort();
  }

  focusOut(): void {
    this.lastFocusOut = Date.now();
  }

  private keepFocus(field: HTMLElement): void {
    if (field.contains(document.activeElement) || Date.now() - this.lastFocusOut < FOCUS_TIME) {
      this.domUtils.focusElement(field.querySelector<HTMLElement>('input, textarea') ?? field);
    }
  }
}

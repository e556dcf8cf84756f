import { Component, ElementRef, Input, OnDestroy, OnInit, inject } from '@angular/core';
import type { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CORE_TAB } from '@components/tokens';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { untilDrawn } from '@providers/utils/dom/elements';
import { isOn } from '@providers/utils/utils/flags';

/** Milliseconds. */
const RETRY_TIME = 200;
const RETRIES = 5;

/**
 * Moves its content to the header of the page: content in tabs and inner pages has no header of its own. If the content
 * includes a menu, it is merged with the header's menu.
 *
 * The content is moved only once. Elements that are created later stay outside the header, so templates must hide buttons
 * instead of using `@if`.
 */
@Component({ selector: 'core-navbar-buttons', template: '<ng-content />' })
export class CoreNavBarButtonsComponent implements OnInit, OnDestroy {
  static readonly BUTTON_HIDDEN_CLASS = 'core-navbar-button-hidden';

  @Input({ transform: isOn })
  set hidden(value: boolean) {
    this.isHidden = value;
    this.showHideAllElements();
  }

  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly logger = inject(CoreLoggerProvider).getInstance('CoreNavBarButtonsComponent');
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly instanceId = this.domUtils.storeInstanceByElement(this.element, this);
  private isHidden = false;
  // A tab's content may be created after another tab was selected.
  private forceHidden = inject(CORE_TAB, { optional: true })?.isSelected === false;
  private movedChildren: Node[] = [];
  private mergedContextMenu?: CoreContextMenuComponent;
  private retryTimer?: ReturnType<typeof setTimeout>;
  private destroyed = false;

  async ngOnInit(): Promise<void> {
    for (const button of this.element.querySelectorAll('ion-button:not([fill])')) {
      // The framework chooses a button's style by the place where it is created.
      button.setAttribute('fill', 'clear');
    }

    const header = await this.searchHeader();
    if (header) {
      await this.placeButtons(header);
    } else if (!this.destroyed) {
      this.logger.warn('Header not found.');
    }
  }

  ngOnDestroy(): void {
    this.destroyed = true;
    clearTimeout(this.retryTimer);
    this.domUtils.removeInstanceById(this.instanceId);
    // The header may belong to a page that stays open.
    this.movedChildren.forEach(child => child.parentNode?.removeChild(child));
    this.mergedContextMenu?.removeMergedItems();
  }

  /** Hides the content, whatever the value of `hidden`, until it is called with false. */
  forceHide(value: boolean): void {
    this.forceHidden = value;
    this.showHideAllElements();
  }

  private async placeButtons(header: Element): Promise<void> {
    const side = ['start', 'end'].find(name => this.element.hasAttribute(name));
    // Every header has another group, for the back button.
    const selector = side
      ? `ion-buttons[slot="${side}"], ion-buttons[${side}]`
      : 'ion-buttons:not(:has(ion-back-button))';
    const group = header.querySelector(selector);
    if (!group) {
      this.logger.warn(`The header has no group of buttons "${selector}".`);

      return;
    }

    // The framework moves its content when it renders it for the first time.
    await untilDrawn(group);
    if (this.destroyed) {
      return;
    }

    this.mergeContextMenus(group);
    this.movedChildren = this.domUtils.moveChildren(
      this.element,
      group,
      this.element.hasAttribute('prepend'),
    );
    this.showHideAllElements();
  }

  /**
   * Finds the visible header of the innermost page around the content. The content may not be on its page yet, so it
   * tries again for a second.
   */
  private async searchHeader(retries = 0): Promise<Element | undefined> {
    let page = this.domUtils.closest(this.element.parentElement, '.ion-page');
    while (page) {
      const header = this.searchHeaderInPage(page);
      if (header && getComputedStyle(header).display !== 'none') {
        return header;
      }
      page = this.domUtils.closest(page.parentElement, '.ion-page');
    }

    if (retries >= RETRIES) {
      return undefined;
    }
    await new Promise(resolve => (this.retryTimer = setTimeout(resolve, RETRY_TIME)));

    return this.searchHeader(retries + 1);
  }

  private searchHeaderInPage(page: Element): Element | undefined {
    // The header may be inside a component that several pages use.
    return [...page.querySelectorAll('ion-header')].find(header => header.closest('.ion-page') === page);
  }

  private mergeContextMenus(group: Element): void {
    const mainElement = group.querySelector('core-context-menu');
    const ownElement = this.element.querySelector('core-context-menu');
    if (!mainElement || !ownElement) {
      return;
    }

    const mainMenu: CoreContextMenuComponent | undefined = this.domUtils.getInstanceByElement(mainElement);
    const ownMenu: CoreContextMenuComponent | undefined = this.domUtils.getInstanceByElement(ownElement);
    // The menus of different tabs aren't merged: only one of them is shown at a time.
    if (mainMenu && ownMenu && mainMenu.coreTab === ownMenu.coreTab) {
      this.mergedContextMenu = ownMenu;
      ownMenu.mergeContextMenus(mainMenu);
      ownElement.remove();
    }
  }

  private showHideAllElements(): void {
    const hidden = this.forceHidden || this.isHidden;

    for (const child of this.movedChildren) {
      if (child instanceof Element) {
        child.classList.toggle(CoreNavBarButtonsComponent.BUTTON_HIDDEN_CLASS, hidden);
      }
    }
    if (hidden) {
      this.mergedContextMenu?.removeMergedItems();
    } else {
      this.mergedContextMenu?.restoreMergedItems();
    }
  }
}

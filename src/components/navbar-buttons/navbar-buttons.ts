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
 * Puts its content into the header of the page that shows it: content of tabs and inner pages has no header of its own.
 * A menu among the content is merged into the one that the header has.
 *
 * The content is moved once. What is created in it later stays outside the header, so templates hide buttons and don't
 * leave them out.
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
  // What a tab creates late may come when another tab is shown.
  private forceHidden = inject(CORE_TAB, { optional: true })?.isSelected === false;
  private movedChildren: Node[] = [];
  private mergedContextMenu?: CoreContextMenuComponent;
  private retryTimer?: ReturnType<typeof setTimeout>;
  private destroyed = false;

  async ngOnInit(): Promise<void> {
    for (const button of this.element.querySelectorAll('ion-button:not([fill])')) {
      // The framework styles a button for the place where it first sees it.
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
    // The header may belong to a page that lives on.
    this.movedChildren.forEach(child => child.parentNode?.removeChild(child));
    this.mergedContextMenu?.removeMergedItems();
  }

  /** Hides the content whatever `hidden` says, until it is called with false. */
  forceHide(value: boolean): void {
    this.forceHidden = value;
    this.showHideAllElements();
  }

  private async placeButtons(header: Element): Promise<void> {
    const side = ['start', 'end'].find(name => this.element.hasAttribute(name));
    // The group of the back button stands in every header.
    const selector = side
      ? `ion-buttons[slot="${side}"], ion-buttons[${side}]`
      : 'ion-buttons:not(:has(ion-back-button))';
    const group = header.querySelector(selector);
    if (!group) {
      this.logger.warn(`The header has no group of buttons "${selector}".`);

      return;
    }

    // The framework sorts its content anew when it draws it for the first time.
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
   * Finds the displayed header of the innermost page around the content. The content may not be on its page yet, so it
   * looks again for a second.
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
    // It may stand in a part that several pages share.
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
    // The menus of two tabs are shown in turn.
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

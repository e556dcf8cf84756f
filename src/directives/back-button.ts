import { Directive, ElementRef, OnInit, inject } from '@angular/core';
import { defineCustomElement as defineBackButton } from '@ionic/core/components/ion-back-button.js';
import { defineCustomElement as defineButtons } from '@ionic/core/components/ion-buttons.js';
import { TranslateService } from '@ngx-translate/core';

/** Marks the header bar of a page, and adds a back button, which is shown if there is a page to go back to. */
@Directive({ selector: '[core-back-button]' })
export class CoreBackButtonDirective implements OnInit {
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly translate = inject(TranslateService);

  ngOnInit(): void {
    const button = this.element.querySelector('ion-back-button') ?? this.addButton();
    button.setAttribute('aria-label', this.translate.instant('core.back'));
  }

  private addButton(): HTMLElement {
    defineButtons();
    defineBackButton();
    const buttons = document.createElement('ion-buttons');
    buttons.slot = 'start';
    const button = document.createElement('ion-back-button');
    // Only the icon is shown: a text would take space from the title.
    button.text = '';
    buttons.append(button);
    this.element.prepend(buttons);

    return button;
  }
}

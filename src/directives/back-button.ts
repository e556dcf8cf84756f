import { Directive, ElementRef, OnInit, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

/** Marks the header bar of a page, and names its back button in the user's language. */
@Directive({ selector: '[core-back-button]' })
export class CoreBackButtonDirective implements OnInit {
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly translate = inject(TranslateService);

  ngOnInit(): void {
    this.element
      .querySelector('ion-back-button')
      ?.setAttribute('aria-label', this.translate.instant('core.back'));
  }
}

import { Directive, ElementRef, Input, OnInit, inject } from '@angular/core';
import { injectPageStack } from '@components/split-view/page-stack';
import { toNumber } from '@providers/utils/utils/flags';

/** Opens a user's profile on a tap, if the user is known. */
@Directive({ selector: '[core-user-link]' })
export class CoreUserLinkDirective implements OnInit {
  @Input({ transform: toNumber }) userId?: number;
  /** The course in whose context the profile is shown. */
  @Input({ transform: toNumber }) courseId?: number;

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly nav = injectPageStack();

  ngOnInit(): void {
    this.element.addEventListener('click', event => {
      if (!event.defaultPrevented && this.userId) {
        event.preventDefault();
        event.stopPropagation();
        void this.nav?.push('CoreUserProfilePage', { userId: this.userId, courseId: this.courseId });
      }
    });
  }
}

import { Directive, ElementRef, Input, OnInit, inject } from '@angular/core';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreNavStack } from '@providers/navigator';

/** Opens a person's profile with a tap. */
@Directive({ selector: '[core-user-link]' })
export class CoreUserLinkDirective implements OnInit {
  @Input() userId?: number;
  /** The course in whose context the profile is shown. */
  @Input() courseId?: number;

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly ownNav = inject(CoreNavStack, { optional: true });
  private readonly splitView = inject(CoreSplitViewComponent, { optional: true });

  ngOnInit(): void {
    this.element.addEventListener('click', event => {
      if (!event.defaultPrevented) {
        event.preventDefault();
        event.stopPropagation();
        const nav = this.splitView?.getMasterNav() ?? this.ownNav;
        void nav?.push('CoreUserProfilePage', { userId: this.userId, courseId: this.courseId });
      }
    });
  }
}

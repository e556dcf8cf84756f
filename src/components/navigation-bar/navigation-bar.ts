import { Component, EventEmitter, Input, Output, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CORE_TEXT_CONTEXT, joinTextPlaces } from '@directives/text-context';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { toNumber } from '@providers/utils/utils/flags';

/**
 * Arrows to the previous and the next item. Between them are a button for a longer text and the page's own content;
 * `--core-navigation-bar-columns` gives that more space.
 */
@Component({
  selector: 'core-navigation-bar',
  templateUrl: 'navigation-bar.html',
  styleUrl: 'navigation-bar.scss',
  imports: [CoreFormatTextDirective, IonButton, IonIcon, TranslatePipe],
})
export class CoreNavigationBarComponent {
  @Input() previous?: any;
  @Input() previousTitle?: string;
  @Input() next?: any;
  @Input() nextTitle?: string;
  /** HTML. */
  @Input() info?: string;
  /** Title of the information text. */
  @Input() title?: string;
  @Input() component?: string;
  @Input({ transform: toNumber }) componentId?: number;
  @Input() contextLevel?: string;
  @Input({ transform: toNumber }) contextInstanceId?: number;
  @Input({ transform: toNumber }) courseId?: number;
  /** Emits the chosen item. */
  @Output() readonly action = new EventEmitter<any>();

  private readonly around = inject(CORE_TEXT_CONTEXT, { optional: true });
  private readonly textUtils = inject(CoreTextUtilsProvider);

  showInfo(): void {
    const { component, componentId, contextLevel, contextInstanceId, courseId } = joinTextPlaces(
      this,
      this.around?.textContext,
    );
    this.textUtils.expandText(
      this.title ?? '',
      this.info,
      component,
      componentId,
      [],
      true,
      contextLevel,
      contextInstanceId,
      courseId,
    );
  }
}

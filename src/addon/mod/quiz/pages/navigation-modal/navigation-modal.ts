import { NgTemplateOutlet } from '@angular/common';
import { Component, inject } from '@angular/core';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import type { AddonModQuizNavigationChoice, AddonModQuizNavigationEntry } from '../../providers/navigation';

/** Names and colours of the icons, by the CSS classes of states. */
const ICONS: Record<string, [name: string, color: string] | undefined> = {
  'core-question-requiresgrading': ['fa-question-circle', 'gray'],
  'core-question-correct': ['fa-check', 'success'],
  'core-question-partiallycorrect': ['fa-check-square', 'warning'],
  'core-question-incorrect': ['fa-remove', 'danger'],
  'core-question-notanswered': ['fa-remove', 'danger'],
};

/** All questions of an attempt with their states, in a modal that closes with the chosen one. */
@Component({
  selector: 'page-addon-mod-quiz-navigation-modal',
  templateUrl: './navigation-modal.html',
  imports: [CoreModalHeaderComponent, NgTemplateOutlet, PAGE_PARTS],
})
export class AddonModQuizNavigationModalPage {
  private readonly params = inject(CoreNavParams);
  private readonly modal = inject<CoreModalRef<AddonModQuizNavigationChoice>>(CoreModalRef);

  protected readonly navigation: AddonModQuizNavigationEntry[] = this.params.get('navigation');
  /** Undefined while the summary is shown. */
  protected readonly currentPage?: number = this.params.get('currentPage');
  /** Whether other pages can't be opened from here. */
  protected readonly isSequential = !!this.params.get('isSequential');
  protected readonly isReview = !!this.params.get('isReview');
  protected readonly numPages: number = this.params.get('numPages') ?? 1;
  protected readonly showAll = !!this.params.get('showAll');
  protected readonly icons = ICONS;

  /** Whether the question isn't answered yet. */
  protected isOpen({ stateClass }: AddonModQuizNavigationEntry): boolean {
    return ['core-question-notyetanswered', 'core-question-invalidanswer'].includes(stateClass);
  }

  protected loadPage(page: number, slot?: number): void {
    void this.modal.dismiss({ page, slot });
  }

  protected switchMode(): void {
    void this.modal.dismiss({ isModeSwitched: true });
  }
}

import { Component, ElementRef, Injector, OnInit, Type, ViewChild, inject } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreModalHeaderComponent } from '@components/modal-header/modal-header';
import { PAGE_PARTS } from '@components/page-parts';
import { CoreModalRef, CoreNavParams } from '@providers/navigator';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { AddonModQuizAccessRuleDelegate } from '../../providers/access-rules-delegate';
import type {
  AddonModQuizAttemptRecord,
  AddonModQuizPreflightData,
  AddonModQuizQuizData,
} from '../../site-functions';

/** The parameters of the page. */
export interface AddonModQuizPreflightModalParams {
  /** Translation key, also used for the button. */
  title: string;
  quiz: AddonModQuizQuizData;
  /** Undefined for a new attempt. */
  attempt?: AddonModQuizAttemptRecord;
  prefetch: boolean;
  siteId: string;
  /** The rules whose forms are shown. */
  rules: string[];
}

/** Asks for the data that a quiz's access rules require. Closes with the values by field name. */
@Component({
  selector: 'page-addon-mod-quiz-preflight-modal',
  templateUrl: './preflight-modal.html',
  imports: [CoreDynamicComponent, CoreModalHeaderComponent, PAGE_PARTS, ReactiveFormsModule],
})
export class AddonModQuizPreflightModalPage implements OnInit {
  readonly preflightForm = new FormGroup({});
  accessRulesData: { component?: Type<unknown>; data: Record<string, unknown> }[] = [];
  loaded = false;

  private readonly params = inject(CoreNavParams).data as AddonModQuizPreflightModalParams;
  protected readonly title = this.params.title;

  @ViewChild('preflightFormElement') private readonly form?: ElementRef<HTMLFormElement>;
  private readonly accessRules = inject(AddonModQuizAccessRuleDelegate);
  private readonly domUtils = inject(CoreDomUtilsProvider);
  private readonly injector = inject(Injector);
  private readonly modal = inject<CoreModalRef<AddonModQuizPreflightData>>(CoreModalRef);

  async ngOnInit(): Promise<void> {
    const { rules, quiz, attempt, prefetch, siteId } = this.params;
    this.accessRulesData = await Promise.all(
      rules.map(async rule => ({
        component: await this.accessRules.getPreflightComponent(rule, this.injector).catch(() => undefined),
        data: { rule, quiz, attempt, prefetch, siteId, form: this.preflightForm },
      })),
    );
    this.loaded = true;
  }

  readonly closeModal = (): void => {
    this.domUtils.triggerFormCancelledEvent(this.form, this.params.siteId);
    void this.modal.dismiss();
  };

  sendData(): void {
    void this.modal.dismiss(this.preflightForm.value);
  }
}

import { Component, inject } from '@angular/core';
import { ReactiveFormsModule, ValidatorFn } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslateService } from '@ngx-translate/core';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { PAGE_PARTS } from '@components/page-parts';
import type { CoreUserProfileField } from '@core/user/providers/profile-field-delegate';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { isTrueOrOne } from '@providers/utils/utils/flags';
import { AddonUserProfileFieldBaseComponent, readNumber } from './base';

@Component({
  selector: 'addon-user-profile-field-datetime',
  template: `
    @if (!edit && field?.name && time) {
      <ion-item>
        <ion-label>
          <h2>{{ field!.name }}</h2>
          <p>{{ time | coreFormatDate }}</p>
        </ion-label>
      </ion-item>
    }
    @if (control) {
      <ion-item class="core-field" lines="none">
        <ion-input
          labelPlacement="stacked"
          [type]="hasTime ? 'datetime-local' : 'date'"
          [formControl]="control"
          [min]="getLimit(field!.min, '-01-01', 'T00:00')"
          [max]="getLimit(field!.max, '-12-31', 'T23:59')"
        >
          <div slot="label" [core-mark-required]="isRequired">{{ field!.name }}</div>
        </ion-input>
      </ion-item>
      <core-input-errors [control]="control" />
    }
  `,
  imports: [
    CoreFormatDatePipe,
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    IonInput,
    PAGE_PARTS,
    ReactiveFormsModule,
  ],
})
export class AddonUserProfileFieldDatetimeComponent extends AddonUserProfileFieldBaseComponent {
  protected hasTime = false;

  private readonly timeUtils = inject(CoreTimeUtilsProvider);
  private readonly translate = inject(TranslateService);

  /** In milliseconds. 0 or `NaN` if there is no date. */
  protected get time(): number {
    return Number(this.field?.value) * 1000;
  }

  protected override readSettings(field: CoreUserProfileField): void {
    this.hasTime = isTrueOrOne(field.param3);
    const format = this.translate.instant(this.hasTime ? 'core.strftimedatetime' : 'core.strftimedate');
    field.format = this.timeUtils.fixFormatForDatetime(this.timeUtils.convertPHPToMoment(format));
    field.min = readNumber(field.param1);
    field.max = readNumber(field.param2);
  }

  /** Only returns a value that the browser's field can show. Others would be sent without being visible. */
  protected override getInitialValue({ defaultdata }: CoreUserProfileField): string {
    const isTime = Number(defaultdata) > 0;
    const date = isTime ? this.timeUtils.toDatetimeFormat(Number(defaultdata) * 1000) : defaultdata;

    return /^\d{4}-\d\d-\d\d/.test(date ?? '') ? date!.slice(0, this.hasTime ? 16 : 10) : '';
  }

  /** Checks the year, because the browser's field only limits its picker, and not typed dates. */
  protected override getLimits({ min, max }: CoreUserProfileField): ValidatorFn {
    return ({ value }) => {
      const year = parseInt(value, 10);

      return min && year < min ? { min: { min } } : max && year > max ? { max: { max } } : null;
    };
  }

  protected getLimit(year: number | undefined, day: string, time: string): string | undefined {
    return year ? `${String(year).padStart(4, '0')}${day}${this.hasTime ? time : ''}` : undefined;
  }
}

import { Component, inject } from '@angular/core';
import type { AbstractControl } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { CoreNumberDirective } from '@directives/number';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { AddonModDataFieldPluginComponent } from '../../classes/field-plugin-component';
import { readNumber } from '../numbers';

@Component({
  selector: 'addon-mod-data-field-number',
  template: `
    @if (isShowOrListMode()) {
      {{ write(value?.content) }}
    } @else {
      <ion-item class="core-field" lines="none">
        <ion-input
          [name]="controlName"
          [aria-label]="label"
          [placeholder]="field.name"
          [coreNumber]="control.value"
          (coreNumberChange)="control.setValue($event)"
        />
      </ion-item>
    }
  `,
  imports: [CoreNumberDirective, IonInput, IonItem],
})
export class AddonModDataFieldNumberComponent extends AddonModDataFieldPluginComponent {
  private readonly utils = inject(CoreUtilsProvider);

  protected get control(): AbstractControl<number | string | null> {
    return this.form!.get(this.controlName)!;
  }

  protected override init(): void {
    this.addControl(this.controlName, readNumber(this.value?.content));
  }

  protected write(value?: string | null): string {
    return this.utils.formatFloat((value ?? '') as unknown as number);
  }
}

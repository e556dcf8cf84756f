import {
  Component,
  EventEmitter,
  Injector,
  Input,
  OnChanges,
  OnInit,
  Output,
  Type,
  inject,
} from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import type { AddonModDataFieldMode } from '../../classes/field-plugin-component';
import { AddonModDataFieldsDelegate, AddonModDataFormValues } from '../../providers/fields-delegate';
import type { AddonModDataContent, AddonModDataDatabase, AddonModDataField } from '../../site-functions';

/**
 * A field in a template. It contains the component for the type of the field, the mark of required fields, and the error
 * message.
 */
@Component({
  selector: 'addon-mod-data-field-plugin',
  templateUrl: './field-plugin.html',
  styleUrl: './field-plugin.scss',
  host: { '[class.addon-data-error]': '!!error' },
  imports: [CoreDynamicComponent, CoreInputErrorsComponent, CoreLoadingComponent, CoreMarkRequiredComponent],
})
export class AddonModDataFieldPluginComponent implements OnInit, OnChanges {
  @Input() mode!: AddonModDataFieldMode;
  @Input() field?: AddonModDataField;
  @Input() value?: AddonModDataContent;
  @Input() database!: AddonModDataDatabase;
  /** The error message for the value in a form. */
  @Input() error?: string;
  @Input() form?: FormGroup;
  @Input() search?: AddonModDataFormValues;
  /** Emits the id of an entry that should be opened. */
  @Output() readonly gotoEntry = new EventEmitter<number>();

  fieldComponent?: Type<unknown>;
  fieldLoaded = false;
  /** The inputs of that component. */
  data: Record<string, unknown> = {};

  private readonly fields = inject(AddonModDataFieldsDelegate);
  private readonly injector = inject(Injector);

  async ngOnInit(): Promise<void> {
    const { field } = this;
    // Without a connection, the code of a component may be missing if it was never shown before.
    this.fieldComponent = field
      ? await this.fields.getComponentForField(this.injector, field).catch(() => undefined)
      : undefined;
    this.fieldLoaded = true;
  }

  ngOnChanges(): void {
    const { mode, field, value, database, form, search, gotoEntry } = this;
    this.data = { mode, field, value, database, form, search, gotoEntry };
  }
}

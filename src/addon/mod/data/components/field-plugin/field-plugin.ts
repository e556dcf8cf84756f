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
 * Stands in a template where a field has its place, and has it drawn by the component of its type. Around it are the mark of
 * required fields and what is wrong with the value.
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
  /** What is wrong with the value in the form of an entry. */
  @Input() error?: string;
  @Input() form?: FormGroup;
  @Input() search?: AddonModDataFormValues;
  /** Asks for an entry to be opened, by its id. */
  @Output() readonly gotoEntry = new EventEmitter<number>();

  fieldComponent?: Type<unknown>;
  fieldLoaded = false;
  /** The inputs of that component. */
  data: Record<string, unknown> = {};

  private readonly fields = inject(AddonModDataFieldsDelegate);
  private readonly injector = inject(Injector);

  async ngOnInit(): Promise<void> {
    const { field } = this;
    // Without a connection, the app may lack the file of a component that was never shown.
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

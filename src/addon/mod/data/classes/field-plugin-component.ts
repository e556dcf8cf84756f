import {
  Directive,
  EventEmitter,
  Input,
  OnChanges,
  OnInit,
  Output,
  SimpleChanges,
  inject,
} from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { TranslateService } from '@ngx-translate/core';
import type { AddonModDataFormValues } from '../providers/fields-delegate';
import type { AddonModDataContent, AddonModDataDatabase, AddonModDataField } from '../site-functions';

/** Where a field is drawn: in the list of entries, on the page of one entry, in the form of an entry, or in the search form. */
export type AddonModDataFieldMode = 'list' | 'show' | 'edit' | 'search';

/**
 * The base for components of field types. They implement `init`, and `updateValue` if they convert the content for the screen.
 * In the form of an entry they only draw the control: the mark of required fields and the errors are added around them.
 */
@Directive()
export abstract class AddonModDataFieldPluginComponent implements OnInit, OnChanges {
  @Input() mode!: AddonModDataFieldMode;
  @Input() field!: AddonModDataField;
  /** The content of the entry, with unsent changes. Undefined in a search, and in the form of a new entry. */
  @Input() value?: AddonModDataContent;
  @Input() database!: AddonModDataDatabase;
  /** The form of the entry or of the search. */
  @Input() form?: FormGroup;
  /** The conditions of the last search, by the names of their controls. */
  @Input() search?: AddonModDataFormValues;
  /** Emits the id of an entry that should be opened. */
  @Output() gotoEntry = new EventEmitter<number>();

  private readonly requiredText: string = inject(TranslateService).instant('core.required');
  private isStarted = false;

  /** The name of the field's main control. Names of further controls begin with it. */
  get controlName(): string {
    return `f_${this.field.id}`;
  }

  /** The label for screen readers. The visible name is somewhere in the teacher's template, or missing. */
  get label(): string {
    const { name, required } = this.field;

    return this.mode === 'edit' && required ? `${name} ${this.requiredText}` : name;
  }

  ngOnInit(): void {
    this.isStarted = true;
    this.init();
  }

  /** Updates the shown value. Forms keep what was typed. */
  ngOnChanges({ value }: SimpleChanges): void {
    if (value && this.isStarted && this.isShowOrListMode()) {
      this.updateValue(value.currentValue);
    }
  }

  isShowOrListMode(): boolean {
    return this.mode === 'list' || this.mode === 'show';
  }

  /** Prepares the component and adds the controls. Called once, after the inputs were set. */
  protected init(): void {}

  protected updateValue(value?: AddonModDataContent): void {
    this.value = value;
  }

  /**
   * Adds a control to the form. If the form already has it, it keeps the typed value.
   *
   * @param value The initial value. In a search, the value of the last search is used instead.
   */
  protected addControl(name: string, value?: unknown): void {
    if (!this.form || this.isShowOrListMode() || this.form.get(name)) {
      return;
    }
    const control =
      this.mode === 'search'
        ? new FormControl(this.search?.[name] ?? value ?? null)
        : new FormControl(value ?? null, {
            // Keeps the initial value as the default of the control, to find changes later.
            nonNullable: true,
            validators: this.field.required ? Validators.required : null,
          });
    this.form.addControl(name, control);
  }
}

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

/** Where a field is drawn: in the list of entries, in one entry by itself, in the form of an entry, or in that of a search. */
export type AddonModDataFieldMode = 'list' | 'show' | 'edit' | 'search';

/**
 * Base of what draws fields. A component fills in `init`, and `updateValue` where what it shows is made from the content. In
 * the form of an entry, the mark of required fields and the errors stand around it: it only draws the control.
 */
@Directive()
export abstract class AddonModDataFieldPluginComponent implements OnInit, OnChanges {
  @Input() mode!: AddonModDataFieldMode;
  @Input() field!: AddonModDataField;
  /** What the entry holds, with what waits on the device. Missing in a search, and in the form of a new entry. */
  @Input() value?: AddonModDataContent;
  @Input() database!: AddonModDataDatabase;
  /** That of the entry or of the search. */
  @Input() form?: FormGroup;
  /** The conditions of the last search, by the names of their controls. */
  @Input() search?: AddonModDataFormValues;
  /** Asks for an entry to be opened, by its id. */
  @Output() gotoEntry = new EventEmitter<number>();

  private readonly requiredText: string = inject(TranslateService).instant('core.required');
  private isStarted = false;

  /** The name of the field's main control. Those of others have something behind it. */
  get controlName(): string {
    return `f_${this.field.id}`;
  }

  /** What readers call the control: its visible name stands somewhere in the template of a teacher, if at all. */
  get label(): string {
    const { name, required } = this.field;

    return this.mode === 'edit' && required ? `${name} ${this.requiredText}` : name;
  }

  ngOnInit(): void {
    this.isStarted = true;
    this.init();
  }

  /** What is typed into a form stays, whatever comes later. */
  ngOnChanges({ value }: SimpleChanges): void {
    if (value && this.isStarted && this.isShowOrListMode()) {
      this.updateValue(value.currentValue);
    }
  }

  isShowOrListMode(): boolean {
    return this.mode === 'list' || this.mode === 'show';
  }

  /** Prepares what is shown, and adds the controls. Runs once, when the inputs are there. */
  protected init(): void {}

  protected updateValue(value?: AddonModDataContent): void {
    this.value = value;
  }

  /**
   * Adds a control to the form, unless it is there already: a form that is drawn anew keeps what was typed.
   *
   * @param value What it begins with. In a search, its last value goes before.
   */
  protected addControl(name: string, value?: unknown): void {
    if (!this.form || this.isShowOrListMode() || this.form.get(name)) {
      return;
    }
    const control =
      this.mode === 'search'
        ? new FormControl(this.search?.[name] ?? value ?? null)
        : new FormControl(value ?? null, {
            // By which it is known later what the form began with.
            nonNullable: true,
            validators: this.field.required ? Validators.required : null,
          });
    this.form.addControl(name, control);
  }
}

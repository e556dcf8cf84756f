import { Directive, Input, OnInit } from '@angular/core';
import { FormControl, FormGroup, ValidatorFn, Validators } from '@angular/forms';
import { CoreUserProfileField, getFieldControlName } from '@core/user/providers/profile-field-delegate';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** Base of the components that show a profile field or let the user fill it in. */
@Directive()
export abstract class AddonUserProfileFieldBaseComponent implements OnInit {
  @Input() field?: CoreUserProfileField;
  @Input() edit = false;
  @Input() disabled = false;
  @Input() form?: FormGroup;
  @Input() contextLevel?: string;
  @Input() contextInstanceId?: number;
  @Input() courseId?: number;

  /** Missing where the field is only shown. */
  control?: FormControl;

  protected get isRequired(): boolean {
    return isTrueOrOne(this.field?.required);
  }

  ngOnInit(): void {
    const { field, form } = this;
    if (!field?.shortname || !this.edit || !form) {
      return;
    }
    field.modelName = getFieldControlName(field);
    this.readSettings(field);
    const isNeeded = this.isRequired && !isTrueOrOne(field.locked);
    const value = { value: this.getInitialValue(field), disabled: this.disabled };
    this.control = new FormControl(value, [
      this.getLimits(field),
      isNeeded ? this.getRule() : Validators.nullValidator,
    ]);
    form.addControl(field.modelName, this.control);
  }

  /** Puts what the settings mean into the field's record. */
  protected readSettings(_field: CoreUserProfileField): void {}

  protected getInitialValue({ defaultdata }: CoreUserProfileField): unknown {
    return defaultdata;
  }

  /** The rule for a field that has to be filled in. */
  protected getRule(): ValidatorFn {
    return Validators.required;
  }

  /** The rule for whatever is filled in. */
  protected getLimits(_field: CoreUserProfileField): ValidatorFn {
    return Validators.nullValidator;
  }
}

/** Reads a setting that is a number. Nothing when it is none, or 0. */
export function readNumber(setting?: string): number | undefined {
  return parseInt(setting ?? '', 10) || undefined;
}

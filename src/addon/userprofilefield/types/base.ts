import { Directive, Input, OnInit } from '@angular/core';
import { FormControl, FormGroup, ValidatorFn, Validators } from '@angular/forms';
import { CoreUserProfileField, getFieldControlName } from '@core/user/providers/profile-field-delegate';
import { isTrueOrOne } from '@providers/utils/utils/flags';

/** The base for the components of profile fields, which show a value or let the user change it. */
@Directive()
export abstract class AddonUserProfileFieldBaseComponent implements OnInit {
  @Input() field?: CoreUserProfileField;
  @Input() edit = false;
  @Input() disabled = false;
  @Input() form?: FormGroup;
  @Input() contextLevel?: string;
  @Input() contextInstanceId?: number;
  @Input() courseId?: number;

  /** Undefined if the field is only shown. */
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

  /** Converts the settings of the field, and adds them to its record. */
  protected readSettings(_field: CoreUserProfileField): void {}

  protected getInitialValue({ defaultdata }: CoreUserProfileField): unknown {
    return defaultdata;
  }

  /** Returns the validator for a required field. */
  protected getRule(): ValidatorFn {
    return Validators.required;
  }

  /** Returns the validator for all values. */
  protected getLimits(_field: CoreUserProfileField): ValidatorFn {
    return Validators.nullValidator;
  }
}

/** Returns the number in a setting. Undefined if it is 0 or not a number. */
export function readNumber(setting?: string): number | undefined {
  return parseInt(setting ?? '', 10) || undefined;
}

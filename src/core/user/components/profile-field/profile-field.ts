import { Component, Injector, Input, OnInit, Type, inject } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { isTrueOrOne, toNumber } from '@providers/utils/utils/flags';
import { CoreUserProfileField, CoreUserProfileFieldDelegate } from '../../providers/profile-field-delegate';

/** Shows a profile field, or lets the user edit it. */
@Component({
  selector: 'core-user-profile-field',
  template: '<core-dynamic-component [component]="componentClass" [data]="data" />',
  imports: [CoreDynamicComponent],
})
export class CoreUserProfileFieldComponent implements OnInit {
  @Input({ required: true }) field!: CoreUserProfileField;
  /** Whether it is part of a new account. */
  @Input({ transform: isTrueOrOne }) signup = false;
  @Input({ transform: isTrueOrOne }) edit = false;
  /** The form to which the field's control is added. */
  @Input() form?: FormGroup;
  /** The registration method of a new account. */
  @Input() registerAuth?: string;
  @Input() contextLevel?: string;
  @Input({ transform: toNumber }) contextInstanceId?: number;
  @Input({ transform: toNumber }) courseId?: number;

  protected componentClass?: Type<unknown>;
  protected data: Record<string, unknown> = {};

  private readonly fields = inject(CoreUserProfileFieldDelegate);
  private readonly injector = inject(Injector);

  async ngOnInit(): Promise<void> {
    const { field, signup, edit, form, registerAuth, contextLevel, contextInstanceId, courseId } = this;
    this.data = {
      field,
      edit,
      contextLevel,
      contextInstanceId,
      courseId,
      ...(edit && { signup, form, registerAuth, disabled: isTrueOrOne(field.locked) }),
    };
    this.componentClass = (await this.fields.getComponent(this.injector, field, signup)) as Type<unknown>;
  }
}
